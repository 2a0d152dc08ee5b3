/** The data files beside a book's chapters: reading them, and changing them while other programs do the same. */
export { readAiChecks, readEditorRuns, recordAiCheck, saveAiHighlights, saveEditorRun } from './aiResults.ts';
export { readIndex, saveIndex } from './bookIndex.ts';
export { cleanNotes, getNotes, readNotes, saveNotes } from './notes.ts';
export { getSources, keepSourcesCopy, readSources, saveSources } from './sources.ts';
export { getSpelling, moveDictionary, updateSpelling } from './spelling.ts';
