import type { BackPlace, NoteMarkers, ReferenceNumbering, ReferencePlacement, ReferenceSettings } from '../types.ts';
import { cutText, idIn, oneLine, recordOf, textOf } from '../values.ts';
import {
  BACK_PLACES,
  formatOf,
  MARKERS,
  NUMBERINGS,
  PLACEMENTS,
  REFERENCE_FORMATS,
  REFERENCES_DEFAULT,
  type ReferenceFormat,
} from './formats.ts';

/** The longest title of the Notes section or of the list of sources. */
export const TITLE_MAX = 120;
export const NOTES_TITLE = 'Notes';

/** Complete and valid settings from any stored value. */
export function cleanReferences(value: unknown): ReferenceSettings {
  const stored = recordOf(value);
  const fallback = REFERENCES_DEFAULT;
  const title = (text: unknown): string => cutText(oneLine(text), TITLE_MAX);
  return {
    format: idIn(REFERENCE_FORMATS, stored.format, fallback.format),
    citations: stored.citations === true,
    citationPlacement: idIn(PLACEMENTS, stored.citationPlacement, fallback.citationPlacement),
    citationNumbering: idIn(NUMBERINGS, stored.citationNumbering, fallback.citationNumbering),
    citationList: stored.citationList !== false,
    citationListTitle: title(stored.citationListTitle),
    notes: stored.notes === true,
    notePlacement: idIn(PLACEMENTS, stored.notePlacement, fallback.notePlacement),
    noteNumbering: idIn(NUMBERINGS, stored.noteNumbering, fallback.noteNumbering),
    noteMarkers: idIn(MARKERS, stored.noteMarkers, fallback.noteMarkers),
    notesTitle: title(stored.notesTitle),
    place: idIn(BACK_PLACES, stored.place, fallback.place),
    after: stored.place === 'after' ? textOf(stored.after) : '',
  };
}

/** What the settings come to once the format is taken into account. */
export interface ReferencePlan {
  format: ReferenceFormat;
  citations: {
    on: boolean;
    group: ReferenceFormat['group'];
    placement: ReferencePlacement | 'text';
    /** Empty for formats that do not number citations. */
    numbering: ReferenceNumbering | '';
    markers: NoteMarkers;
    list: boolean;
    listTitle: string;
  };
  notes: { on: boolean; placement: ReferencePlacement; numbering: ReferenceNumbering; markers: NoteMarkers };
  /** Notes and the notes that citations become form one series, numbered and marked by the notes' settings. */
  shared: boolean;
  notesTitle: string;
  place: BackPlace;
  after: string;
}

/** Numbers can start again on each page only where they are printed on it. */
const numberingAt = (placement: ReferencePlacement, numbering: ReferenceNumbering): ReferenceNumbering =>
  numbering === 'page' && placement !== 'bottom' ? 'chapter' : numbering;

export function referencePlan(value: unknown): ReferencePlan {
  const settings = cleanReferences(value);
  const format = formatOf(settings.format);
  const inNotes = format.group === 'note';
  const notes: ReferencePlan['notes'] = {
    on: settings.notes,
    placement: settings.notePlacement,
    numbering: numberingAt(settings.notePlacement, settings.noteNumbering),
    markers: settings.noteMarkers,
  };
  const shared =
    settings.citations && settings.notes && inNotes && settings.citationPlacement === settings.notePlacement;
  const ownNumbering = numberingAt(inNotes ? settings.citationPlacement : 'back', settings.citationNumbering);
  return {
    format,
    citations: {
      on: settings.citations,
      group: format.group,
      placement: inNotes ? settings.citationPlacement : 'text',
      numbering: shared ? notes.numbering : format.group === 'author-date' ? '' : ownNumbering,
      markers: shared ? notes.markers : 'numbers',
      list: !inNotes || settings.citationList,
      listTitle: settings.citationListTitle || format.listTitle,
    },
    notes,
    shared,
    notesTitle: settings.notesTitle || NOTES_TITLE,
    place: settings.place,
    after: settings.after,
  };
}

/** What readers could not tell apart in print: at most one warning. */
export function referenceWarnings(value: unknown): string[] {
  const { format, citations, notes, shared } = referencePlan(value);
  if (!citations.on || !notes.on || notes.markers !== 'numbers') return [];
  if (format.group === 'note' && !shared) {
    return [
      'Notes and citation notes both use 1, 2, 3 but are in different places, so readers can’t tell them apart. Choose other markers for the notes, or put both in the same place.',
    ];
  }
  if (format.id === 'ama') {
    return [
      'AMA citations are superscript numbers, like the notes’ 1, 2, 3, so readers can’t tell them apart. Choose other markers for the notes.',
    ];
  }
  return [];
}
