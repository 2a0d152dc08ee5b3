/** Seconds from the first frame to the last one. */
export const END = 3.4;
/** From here on the words count as in. */
export const WORDS_IN = 2.9;

/** The mark is drawn on a square of so many units, and ends so large and so far above the middle of the page. */
export const SQUARE = 256;
const MARK_SIZE = 120;
const MARK_RISE = 66;

/** The way of the time from `start` to `end`, from 0 to 1. */
const stretch = (time: number, start: number, end: number): number =>
  Math.min(Math.max((time - start) / (end - start), 0), 1);
const easeOut = (part: number): number => 1 - (1 - part) ** 3;
const easeInOut = (part: number): number => (part < 0.5 ? 4 * part ** 3 : 1 - (2 - 2 * part) ** 3 / 2);
export const mix = (from: number, to: number, part: number): number => from + (to - from) * part;

/** What stands where at one moment. Angles are in degrees; where nothing else is said, values go from 0 to 1. */
export interface Scene {
  /** How much of the card, of the scene, of its last state as a flat picture is there. */
  card: number;
  scene: number;
  mark: number;
  camera: { tilt: number; turn: number; scale: number; rise: number };
  /** From the closed book to the open one, and how much of it lies on the left by now. */
  open: number;
  turned: number;
  /** From a book with weight to its outline in the mark. */
  flat: number;
  leaves: { angle: number; opacity: number }[];
  /** How far the lines of the table are drawn, from the middle one outwards. */
  lines: number[];
  tile: number;
  atom: { rise: number; settle: number; flat: number; particles: number[]; trail: number };
  words: Record<Word, number>;
}

export type Word = 'name' | 'version' | 'rule' | 'motto' | 'state';

const LEAVES = [0.52, 0.64, 0.76];
const LINES = [0.72, 0.84, 0.96, 1.08];
/** How far each particle circles, and where on its orbit it comes to rest. */
const PARTICLES = [
  { way: 560, end: 0 },
  { way: 650, end: 180 },
  { way: 740, end: 0 },
];
const WORDS: Record<Word, [start: number, time: number]> = {
  name: [2.45, 0.5],
  version: [2.58, 0.45],
  rule: [2.7, 0.5],
  motto: [2.76, 0.5],
  state: [2.9, 0.45],
};

/** A closed book on a table opens, an atom rises out of it, and all of it comes to rest as the mark of the program. */
export function sceneAt(time: number): Scene {
  const drift = easeInOut(stretch(time, 0, 1.7));
  const flat = easeInOut(stretch(time, 1.7, 2.6));
  const open = easeInOut(stretch(time, 0.15, 1.1));
  const glide = easeInOut(stretch(time, 2, 2.78));
  const circling = 1 - easeOut(stretch(time, 0.95, 2.78));
  const size = mix(0.92, 1, easeOut(stretch(time, 0, 0.6))) * mix(1.2, 1, open) * mix(1, MARK_SIZE / SQUARE, glide);
  return {
    card: easeOut(stretch(time, 0, 0.3)),
    scene: time < 2.96 ? stretch(time, 0, 0.45) : 0,
    mark: stretch(time, 2.78, 2.95),
    camera: {
      tilt: mix(mix(58, 46, drift), 0, flat),
      turn: mix(mix(-24, -15, drift), 0, flat),
      scale: size,
      rise: MARK_RISE * glide,
    },
    open,
    turned: easeInOut(stretch(time, 0.85, 1.36)),
    flat,
    leaves: LEAVES.map((start) => ({
      angle: 180 * easeInOut(stretch(time, start, start + 0.6)),
      opacity: time < start ? 0 : 1 - stretch(time, start + 0.5, start + 0.64),
    })),
    lines: LINES.map((start) => easeInOut(stretch(time, start, start + 0.58))),
    tile: easeInOut(stretch(time, 1.85, 2.5)),
    atom: {
      rise: easeOut(stretch(time, 0.95, 1.8)),
      settle: easeInOut(stretch(time, 1.8, 2.7)),
      flat: easeInOut(stretch(time, 2.15, 2.7)),
      particles: PARTICLES.map(({ way, end }) => end - way * circling),
      trail: circling,
    },
    words: Object.fromEntries(
      Object.entries(WORDS).map(([word, [start, length]]) => [word, easeOut(stretch(time, start, start + length))]),
    ) as Record<Word, number>,
  };
}
