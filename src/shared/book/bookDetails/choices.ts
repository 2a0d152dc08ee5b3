/** What the details with a fixed set of values offer, where no other module of the book has the table. */

export const CHAPTER_NUMBER_STYLES = [
  { id: 'digits', label: 'Chapter 1, Chapter 2…' },
  { id: 'words', label: 'Chapter One, Chapter Two…' },
] as const;

export const PART_NUMBER_STYLES = [
  { id: 'words', label: 'Part One, Part Two…' },
  { id: 'digits', label: 'Part 1, Part 2…' },
] as const;

/** The fonts of the book itself; a caption may also name one of its own. */
export const CAPTION_FONTS = [
  { id: 'body', label: 'Same as the body text' },
  { id: 'display', label: 'Same as the display font (titles)' },
] as const;

export const CAPTION_ALIGNMENTS = [
  { id: 'left', label: 'Left' },
  { id: 'center', label: 'Centered' },
  { id: 'right', label: 'Right' },
] as const;
