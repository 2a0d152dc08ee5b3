/** The data files beside a book's chapters: reading them, and changing them while other programs do the same. */
export { _recordAiCheck, _saveAiHighlights, _saveEditorRun, readAiChecks, readEditorRuns } from './aiResults.ts';
export { _removeIndexEntry, _saveIndex, readIndex } from './bookIndex.ts';
export { _saveNotes, getNotes, readNotes } from './notes.ts';
export { _saveSources, getSources } from './sources.ts';
export { _updateSpelling, getSpelling, moveDictionary } from './spelling.ts';
