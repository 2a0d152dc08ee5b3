const LONGEST_WAIT_MS = 500;

const waiting = new Set<() => void>();

/** Has something done once the writer's keys leave a moment for it, however often it is asked for until then. */
export function whenIdle(work: () => void): () => void {
  return () => {
    if (!waiting.size) wait();
    waiting.add(work);
  };
}

const wait = () => requestIdleCallback(workOff, { timeout: LONGEST_WAIT_MS });

/** One moment is asked for all that waits: asking for each would be felt with every key. */
function workOff(moment: IdleDeadline): void {
  try {
    for (const work of waiting) {
      waiting.delete(work);
      work();
      if (!moment.didTimeout && !moment.timeRemaining()) break;
    }
  } finally {
    if (waiting.size) wait();
  }
}
