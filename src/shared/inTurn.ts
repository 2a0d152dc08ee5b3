/** Does some work once all that was asked for before it has ended, well or not. Answers what the work does. */
export type InTurn = <Answer>(work: () => Promise<Answer>) => Promise<Answer>;

/** Makes a line to wait in. */
export function takingTurns(): InTurn {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const answer = last.then(work);
    last = answer.catch(() => {});
    return answer;
  };
}
