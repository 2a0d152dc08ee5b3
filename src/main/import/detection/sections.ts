import { newId } from '../../../shared/book/ids.ts';
import { figureToMd } from '../../../shared/book/images/index.ts';
import {
  BLANK_LINE_MD,
  countWords,
  escapeLineStart,
  escapeMdText,
  runsToMd,
} from '../../../shared/book/markdown/index.ts';
import { cutText, oneLine } from '../../../shared/book/values.ts';
import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';
import { IMPORT_IMAGE_PREFIX } from '../../../shared/import/pictures.ts';
import type { ImportSection, SectionKind } from '../../../shared/import/types.ts';
import { isScene } from './classify.ts';

/** The chapter Markdown of paragraphs. With `italicCaptions`, italic lines below pictures become their captions. */
export function parasToMd(paragraphs: readonly ImportParagraph[], italicCaptions = true): string {
  const shown = paragraphs.filter(({ captionFor }) => !(captionFor && italicCaptions));
  return shown
    .flatMap((paragraph, at) => [...blankLines(shown[at - 1], paragraph), blockOf(paragraph, italicCaptions)])
    .filter(Boolean)
    .join('\n\n');
}

/** More of them fill two pages, and a damaged file can have millions. */
const MOST_BLANK_LINES = 100;

/** The blank lines between two paragraphs. Headings, scene breaks and pictures have their own space around them. */
const blankLines = (above: ImportParagraph | undefined, below: ImportParagraph): string[] =>
  below.emptyBefore && above && isText(above) && isText(below)
    ? Array(Math.min(below.emptyBefore, MOST_BLANK_LINES)).fill(BLANK_LINE_MD)
    : [];

const isText = (paragraph: ImportParagraph): boolean =>
  paragraph.level === null && !paragraph.figure && !isScene(paragraph);

function blockOf(paragraph: ImportParagraph, italicCaptions: boolean): string {
  const { figure, runs, subheading, prefix = '' } = paragraph;
  if (figure) {
    const { imageId, caption, italicCaption = '', alt: _, ...layout } = figure;
    const shown = caption || (italicCaptions ? italicCaption : '');
    return figureToMd({ ...layout, src: `${IMPORT_IMAGE_PREFIX}${imageId}`, caption: shown });
  }
  if (isScene(paragraph)) return '* * *';
  const md = runsToMd(runs);
  const marks = subheading && !md.includes('\n') ? '#'.repeat(subheading) : '';
  return prefix + (marks ? `${marks} ${md}` : md).replaceAll('\n', `\n${' '.repeat(prefix.length)}`);
}

const PREVIEW_LENGTH = 220;
const plainLine = (text: string): string => escapeLineStart(escapeMdText(text));

/** A section of the review, without its heading in the text, which can be two lines: "Chapter 3", and below it its title. */
export function makeSection(
  kind: SectionKind,
  title: string,
  paragraphs: readonly ImportParagraph[],
  heading: readonly ImportParagraph[] = [],
): ImportSection {
  const text = paragraphs.map((paragraph) => paragraph.text).join(' ');
  return {
    id: newId(),
    kind,
    title,
    md: parasToMd(paragraphs),
    ...(paragraphs.some(({ captionFor }) => captionFor) && { mdTextCaptions: parasToMd(paragraphs, false) }),
    words: countWords(text),
    preview: oneLine(cutText(text, PREVIEW_LENGTH)),
    headingMd: heading.map((line) => plainLine(oneLine(line.text))).join('\n\n'),
    warnings: [],
  };
}
