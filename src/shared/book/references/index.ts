/** How a book cites: its reference settings, the numbering of notes, and its list of sources. */
export * from './formats.ts';
export * from './numbering.ts';
export * from './settings.ts';
export * from './sources.ts';
