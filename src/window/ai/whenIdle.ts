/** Has something done once the writer's keys leave a moment for it, however often it is asked for until then. */
export function whenIdle(work: () => void): () => void {
  let isWaiting = false;
  return () => {
    if (isWaiting) return;
    isWaiting = true;
    requestIdleCallback(
      () => {
        isWaiting = false;
        work();
      },
      { timeout: 500 },
    );
  };
}
