import type { Page } from 'playwright-core';

type Side = 'ours' | 'plain';

/** Short turns, so that a busy machine slows both sides. */
const KEYS = 30;
const ROUNDS = 14;
/** As a writer types: what is no word would be underlined, on our side alone. */
const WORDS = 'and so on ';
/** Until nothing of the change of sides is under way any more. */
const SETTLED_MS = 300;

const at = (times: number[], share: number) => times.toSorted((a, b) => a - b)[Math.floor(times.length * share)]!;

/**
 * Prints how many times longer a key takes, until its frame is drawn, in our text than in one that the browser edits
 * alone. `name` says both sides. `show` leaves only one of them to be seen, with the cursor in its text. `begin` starts
 * something that goes on while keys are pressed in ours, and answers how to ask whether it is done.
 */
export async function compareTyping(
  name: string,
  page: Page,
  show: (side: Side) => Promise<void>,
  begin = async () => async () => true,
): Promise<void> {
  await page.evaluate(() => {
    const times: number[] = [];
    Object.assign(window, { times });
    const { port1, port2 } = new MessageChannel();
    let pressed = 0;
    port1.onmessage = () => times.push(performance.now() - pressed);
    document.addEventListener(
      'keydown',
      ({ timeStamp }) => {
        pressed = timeStamp;
        requestAnimationFrame(() => port2.postMessage(null)); // arrives once the frame is drawn
      },
      true,
    );
  });

  async function type(side: Side): Promise<number[]> {
    await show(side);
    const isDone = side === 'ours' ? await begin() : async () => true;
    await page.keyboard.type('now ');
    await page.waitForTimeout(SETTLED_MS);
    await page.evaluate(() => {
      (window as unknown as { times: number[] }).times.length = 0;
    });
    do for (let key = 0; key < KEYS; key++) await page.keyboard.press(WORDS[key % WORDS.length]!, { delay: 5 });
    while (!(await isDone()));
    return page.evaluate(() => (window as unknown as { times: number[] }).times);
  }

  const times = { ours: [] as number[], plain: [] as number[] };
  for (let round = 0; round < ROUNDS; round++)
    for (const side of round % 2 ? (['plain', 'ours'] as const) : (['ours', 'plain'] as const)) {
      const taken = await type(side);
      if (round) times[side].push(...taken); // the first time pays for loading and compiling
    }
  for (const [figure, share] of [
    ['median', 0.5],
    ['95th percentile', 0.95],
  ] as const) {
    const [ours, plain] = [at(times.ours, share), at(times.plain, share)];
    console.log(
      `${(ours / plain).toFixed(2).padStart(8)} ×  ${name}, ${figure}  (${ours.toFixed(1)} ms / ${plain.toFixed(1)} ms)`,
    );
  }
}
