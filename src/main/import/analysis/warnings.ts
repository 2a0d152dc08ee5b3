import { inWords } from '../../../shared/book/values.ts';
import { APP_NAME } from '../../../shared/brand.ts';
import type { Manuscript } from './readManuscript.ts';

/** What the writer has to know of a manuscript besides its chapters. */
export function readingWarnings({
  pdf,
  missed,
  epub,
  paras,
  images = [],
  notes = 0,
  graphics = 0,
  citations = 0,
}: Manuscript): string[] {
  const there = new Set(images.map(({ id }) => id));
  const unread = new Set(paras.flatMap(({ figure }) => (figure && !there.has(figure.imageId) ? figure.imageId : [])))
    .size;
  const warnings = [
    pdf &&
      'Read from a PDF: check the chapters, and in the editor the paragraphs and italics. Its pictures, page numbers and running heads are not imported.',
    missed && missed.gone > 0 && goneWarning(missed.gone),
    missed && missed.web > 0 && webWarning(missed.web),
    unread > 0 && unreadWarning(unread),
    graphics > 0 && graphicsWarning(graphics),
    notes > 0 && notesWarning(notes),
    citations > 0 && citationsWarning(citations),
    epub &&
      epub.leftOut.length > 0 &&
      `Left out: the e-book's ${inWords(epub.leftOut)} (${APP_NAME} makes its own when you export).`,
  ];
  return warnings.filter((warning) => typeof warning === 'string');
}

const goneWarning = (count: number): string =>
  count === 1
    ? '1 picture named in the file wasn’t found next to it, so it isn’t imported.'
    : `${count.toLocaleString()} pictures named in the file weren’t found next to it, so they aren’t imported.`;

const webWarning = (count: number): string =>
  count === 1
    ? '1 picture is on the web, so it isn’t imported (an import never goes online). To bring it in, save it next to the file and use that copy in the file.'
    : `${count.toLocaleString()} pictures are on the web, so they aren’t imported (an import never goes online). To bring them in, save them next to the file and use those copies in the file.`;

const unreadWarning = (count: number): string =>
  count === 1
    ? '1 picture of the document couldn’t be read, so it isn’t imported.'
    : `${count.toLocaleString()} pictures of the document couldn’t be read, so they aren’t imported.`;

const graphicsWarning = (count: number): string =>
  count === 1
    ? '1 picture or text box of the document isn’t imported. Add it in the editor where it belongs.'
    : `${count.toLocaleString()} pictures and text boxes of the document aren’t imported. Add them in the editor where they belong.`;

const notesWarning = (count: number): string =>
  count === 1
    ? '1 footnote or endnote isn’t imported. Turn on notes in Book details, then add it where it belongs.'
    : `${count.toLocaleString()} footnotes and endnotes aren’t imported. Turn on notes in Book details, then add them where they belong.`;

const citationsWarning = (count: number): string =>
  count === 1
    ? '1 passage in brackets looks like a citation. It stays in the text as it is typed.'
    : `${count.toLocaleString()} passages in brackets look like citations. They stay in the text as they are typed.`;
