import { allParts, findItem } from '../../../shared/book/structure/index.ts';
import type { ChapterEntry, PartEntry, Section } from '../../../shared/book/types.ts';
import type { StructureOp } from '../../../shared/library/types.ts';
import type { MenuAction, MenuItems } from '../../kit/Menu.tsx';
import type { RailActions } from './railActions.ts';

const FRONT_MATTER_PRESETS = [
  'Dedication',
  'Epigraph',
  'Foreword',
  'Preface',
  'Introduction',
  'Prologue',
  "Author's Note",
];
const BACK_MATTER_PRESETS = [
  'Epilogue',
  'Afterword',
  'Acknowledgments',
  'About the Author',
  'Also By',
  'Glossary',
  'Appendix',
];

/** What can be added to a section of the book. */
export function addMenu(section: Section, actions: RailActions): MenuItems {
  const { session } = actions;
  if (section !== 'body')
    return [
      ...(section === 'front' ? FRONT_MATTER_PRESETS : BACK_MATTER_PRESETS).map((title) => ({
        label: title,
        onClick: () => session.addChapter(section, undefined, 'after', title),
      })),
      { separator: true },
      { label: 'Custom page…', icon: 'plus', onClick: () => actions.addPage(section) },
    ];

  const { chapter, places } = session.getView();
  const current = places.find((place) => place.section === 'body' && place.chapter.id === chapter?.id)?.chapter.id;
  const beside = (where: 'before' | 'after') =>
    current && {
      label: `New chapter ${where} current`,
      icon: 'plus' as const,
      onClick: () => session.addChapter('body', current, where),
    };
  return [
    { label: 'New chapter at end', icon: 'plus', onClick: () => session.addChapter('body') },
    beside('before') || null,
    beside('after') || null,
    { separator: true },
    { label: 'New part', icon: 'layers', onClick: () => actions.addPart() },
  ];
}

/** One of several states of an entry, the present one checked. */
const choice = (label: string, checked: boolean, onClick: () => void): MenuAction => ({
  label,
  indent: true,
  checked,
  onClick,
});

export function chapterMenu(chapter: ChapterEntry, actions: RailActions): MenuItems {
  const { id, unnumbered = false } = chapter;
  const { session } = actions;
  const { book, labels } = session.getView();
  const place = book && findItem(book.manifest, id);
  if (!place) return [];
  const { section, part } = place;
  const isBody = section === 'body';
  const change = (op: StructureOp) => () => session.applyStructureOp(op);

  const moveTo = (label: string, target: Section, partId?: string): MenuAction => {
    const isHere = section === target && part?.id === partId;
    const op: StructureOp = { type: 'moveTo', id, section: target, ...(partId && { partId }) };
    return { ...choice(label, isHere, change(op)), disabled: isHere };
  };
  const number = (label: string, value: boolean) =>
    choice(
      label,
      unnumbered === value,
      () => unnumbered !== value && session.applyStructureOp({ type: 'update', id, unnumbered: value }),
    );

  return [
    { label: 'Rename…', icon: 'edit', onClick: () => actions.rename(chapter) },
    { separator: true },
    { label: 'Add chapter before', icon: 'plus', onClick: () => session.addChapter(section, id, 'before') },
    { label: 'Add chapter after', icon: 'plus', onClick: () => session.addChapter(section, id, 'after') },
    isBody && { label: 'Add part after this chapter', icon: 'layers', onClick: () => actions.addPart(id) },
    { separator: true },
    { label: 'Move up', icon: 'chevronUp', onClick: change({ type: 'move', id, direction: 'up' }) },
    { label: 'Move down', icon: 'chevronDown', onClick: change({ type: 'move', id, direction: 'down' }) },
    { header: 'Move to' },
    moveTo('Front matter', 'front'),
    moveTo('Main text', 'body'),
    ...allParts(book.manifest).map((entry) => moveTo(labels.get(entry.id)?.heading || 'Part', 'body', entry.id)),
    moveTo('Back matter', 'back'),
    isBody && { header: 'Chapter number' },
    isBody && number('Numbered', false),
    isBody && number('Not numbered (main text)', true),
    { separator: true },
    { label: 'Delete chapter…', icon: 'trash', danger: true, onClick: () => actions.deleteChapter(chapter) },
  ];
}

export function partMenu(part: PartEntry, actions: RailActions): MenuItems {
  const { id, chapters, numbering } = part;
  const { session } = actions;
  const change = (op: StructureOp) => () => session.applyStructureOp(op);
  const last = chapters.at(-1);
  return [
    { label: 'Rename part…', icon: 'edit', onClick: () => actions.rename(part) },
    { header: 'Chapter numbering' },
    choice(
      'Continue book-wide numbering',
      numbering !== 'independent',
      change({ type: 'update', id, numbering: 'global' }),
    ),
    choice(
      'Number chapters within this part',
      numbering === 'independent',
      change({ type: 'update', id, numbering: 'independent' }),
    ),
    { separator: true },
    {
      label: 'Add chapter to this part',
      icon: 'plus',
      onClick: () => (last ? session.addChapter('body', last.id, 'after') : session.addChapter('body', id, 'into')),
    },
    { label: 'Add part before', icon: 'layers', onClick: () => actions.addPart(id, 'before') },
    { label: 'Add part after', icon: 'layers', onClick: () => actions.addPart(id, 'after') },
    { separator: true },
    { label: 'Move part up', icon: 'chevronUp', onClick: change({ type: 'move', id, direction: 'up' }) },
    { label: 'Move part down', icon: 'chevronDown', onClick: change({ type: 'move', id, direction: 'down' }) },
    { separator: true },
    { label: 'Delete part…', icon: 'trash', danger: true, onClick: () => actions.deletePart(part) },
  ];
}
