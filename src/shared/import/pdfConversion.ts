import type { ProviderId } from '../ai/types.ts';
import { readReply } from './pdfReply.ts';

/** How an AI service is asked to read the pages of a PDF, and how its replies become one text. */

/** The services that read a PDF file directly. */
export const PDF_PROVIDERS: ProviderId[] = ['anthropic', 'openai', 'google'];

/** Pages of a PDF, counted from 1. */
export interface PageRange {
  from: number;
  to: number;
}

/** Pages that are sent at once. */
export const PDF_PART_PAGES = 10;

/** A page goes out as its text and as a picture. */
const TOKENS_PER_PAGE = { sent: [2000, 3000], back: [400, 700] } as const;

const RULES = [
  'Transcribe the text exactly, word for word. Do not correct, shorten, summarize, translate or add anything.',
  'Write each chapter or part heading as a line starting with "# ", as printed, for example "# Chapter 3: The Long Road". Write a heading inside a chapter as a line starting with "## ".',
  'Put each paragraph on its own, with a blank line between paragraphs. Join the lines of a paragraph, and join words broken with a hyphen at the end of a line (keep hyphens that belong to the word, as in "well-known").',
  'Write italics as *text* and bold as **text**. Write small capitals in ordinary upper and lower case.',
  'Write a scene break (an empty line’s space, "* * *" or an ornament between paragraphs) as a line with only "* * *".',
  'Leave out running heads, page numbers, headers and footers, the table of contents, and pictures.',
  'Keep the title page, copyright page, dedication and other front and back matter as text, with their headings as "# " lines.',
  'Reply with the Markdown only, without comments before or after it.',
];
const ACROSS_PAGES =
  'If the first paragraph on the first page goes on from an earlier page, start your reply with the line "[continued]". If the last paragraph on the last page goes on past it, end your reply with the line "[continues]".';

const listOf = (rules: readonly string[]): string => ['Rules:', ...rules.map((rule) => `- ${rule}`)].join('\n');

/** Asks for some pages of a PDF. */
export const pdfPartPrompt = (file: string, from: number, to: number, pages: number) => ({
  system: `You convert the pages of a book, given as a PDF, into Markdown for a writing app.\n\n${listOf([...RULES, ACROSS_PAGES])}`,
  user: `These are pages ${from} to ${to} of the ${pages} pages of "${file}". Convert them.`,
});

/** Asks for the whole PDF, in a chat that the writer leads. */
export const pdfChatPrompt = (file: string): string =>
  [
    `The PDF I uploaded, "${file}", is a book. Convert all of its pages into Markdown so I can import it into my writing app.`,
    listOf(RULES),
    'If your reply would be too long for one message, stop at the end of a paragraph and tell me; I will ask you to go on. Afterwards I will save your replies, in order, as one .md file.',
  ].join('\n\n');

function roughly(tokens: number): string {
  const step = tokens >= 10_000 ? 10_000 : 1000;
  return (Math.round(tokens / step) * step || tokens).toLocaleString('en-US');
}

/** What a conversion takes: "about 20,000 to 30,000 tokens sent and 4,000 to 7,000 tokens back". */
export function pdfTokenEstimate(pages: number): string {
  const count = Math.max(1, Number(pages) || 1);
  const range = ([least, most]: readonly [number, number]) => `${roughly(least * count)} to ${roughly(most * count)}`;
  return `about ${range(TOKENS_PER_PAGE.sent)} tokens sent and ${range(TOKENS_PER_PAGE.back)} tokens back`;
}

/** "pages 11 to 20", or "page 7". */
export const pagesText = ({ from, to }: PageRange): string => (from === to ? `page ${from}` : `pages ${from} to ${to}`);

/** Stands in a text for pages that could not be read. */
export const gapText = (pages: PageRange): string =>
  `[P${pagesText(pages).slice(1)} ${pages.from === pages.to ? 'is' : 'are'} missing.]`;

const GAP = /^\[Pages? \d+(?: to \d+)? (?:is|are) missing\.\]$/;

/** Joins the replies for pages that follow each other; a paragraph that was cut between two becomes whole. */
export function joinPdfParts(replies: readonly string[]): string {
  let joined = '';
  let isOpen = false;
  let isBehindGap = false;
  for (const { text, isContinued, continues } of replies.map(readReply)) {
    if (!text) {
      isOpen &&= continues;
      continue;
    }
    const isGap = GAP.test(text);
    const standsAlone = isGap || isBehindGap || /^(?:#|\* \* \*)/.test(text);
    const goesOn = joined && (isOpen || isContinued) && !standsAlone;
    if (!goesOn) joined += joined ? `\n\n${text}` : text;
    else if (/\p{L}-$/u.test(joined) && /^\p{Ll}/u.test(text)) joined = joined.slice(0, -1) + text;
    else joined += ` ${text}`;
    isOpen = continues;
    isBehindGap = isGap;
  }
  return `${joined.replace(/\n{3,}/g, '\n\n').trim()}\n`;
}

/** Joins two replies to one that says of its own first and last paragraph what they said. */
export function joinHalves(first: string, second: string): string {
  const marks = [readReply(first).isContinued && '[continued]', readReply(second).continues && '[continues]'];
  return [marks[0], joinPdfParts([first, second]).trim(), marks[1]].filter(Boolean).join('\n');
}
