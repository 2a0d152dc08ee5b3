export interface Contest {
  /** What is measured. Whoever takes the time itself answers `{ took }`, in milliseconds. */
  ours(): unknown;
  /** The least that the same work could cost, or a peer that does it. */
  bare(): unknown;
  /** How often each is run. */
  rounds?: number;
}

export const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!;

async function time(action: () => unknown): Promise<number> {
  const start = performance.now();
  const result = (await action()) as { took?: number } | undefined;
  return result?.took ?? performance.now() - start;
}

const shown = (milliseconds: number) =>
  milliseconds < 1 ? `${(milliseconds * 1000).toFixed(0)} µs` : `${milliseconds.toFixed(1)} ms`;

/**
 * Prints how many times longer `ours` takes than `bare`, by their medians. The two take turns, so that a busy machine
 * slows both. `name` says both sides: "a chapter saved / its bytes written and flushed".
 */
export async function compare(name: string, { ours, bare, rounds = 20 }: Contest): Promise<number> {
  const times = { ours: [] as number[], bare: [] as number[] };
  await ours(); // the first time pays for loading and compiling
  await bare();
  for (let round = 0; round < rounds; round++) {
    times.ours.push(await time(ours));
    times.bare.push(await time(bare));
  }
  const [own, least] = [median(times.ours), median(times.bare)];
  console.log(`${(own / least).toFixed(2).padStart(8)} ×  ${name}  (${shown(own)} / ${shown(least)})`);
  return own / least;
}
