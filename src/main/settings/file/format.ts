import type { FontStyleKey } from '../../../shared/pdf/types.ts';

// What reading and writing the file have in common.

/** The name of the root element: part of the format, whatever the program is called. */
export const ROOT = 'TallowmarkSettings';
export const FACES = ['R', 'I', 'B', 'BI'] as const satisfies FontStyleKey[];
