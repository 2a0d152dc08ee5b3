/** The text of `settings.xml`, in which a bookshelf keeps its settings. */
export { cloudFrom, parseSettings } from './read.ts';
export { serializeSettings } from './write.ts';
