import { setTimeout as sleep } from 'node:timers/promises';

/** The animation lasts so long from the moment the page has loaded. */
const MIN_MS = 3400;
/** By then the writer may go on, even if the update server has not answered. */
const MAX_MS = 7000;
/** How long the answer of the update check stays to be read. */
const HOLD_MS = 5000;

export interface Moments {
  /** The page stands; fails when it never will. */
  loaded: Promise<unknown>;
  /** The update check is over, however it went. */
  checked: Promise<unknown>;
  /** The writer wants to go on. */
  goesOn: Promise<unknown>;
  /** Lets the writer go on from here. */
  offerContinue(): void;
}

const pass = (time: number): Promise<unknown> => sleep(time, undefined, { ref: false });

/**
 * Runs from the moment the start-up screen is made until it has shown all that it has to show. `after` lets so many
 * milliseconds pass.
 */
export async function runCourse({ loaded, checked, goesOn, offerContinue }: Moments, after = pass): Promise<void> {
  const late = after(MAX_MS);
  const isOver = checked.catch(() => {});
  const hasLoaded = await Promise.race([loaded.then(() => true).catch(() => false), late.then(() => false)]);
  const played = after(MIN_MS);
  await Promise.race([isOver, late]);
  if (!hasLoaded) return;
  offerContinue();
  await Promise.race([goesOn, Promise.all([played, isOver.then(() => after(HOLD_MS))])]);
}
