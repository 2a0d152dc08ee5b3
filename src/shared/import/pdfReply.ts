import { firstLineOf, isRefusal, OPENING, POLITE_OPENING, withoutOffer } from '../ai/talk.ts';

interface Reply {
  text: string;
  /** Its first paragraph began before it. */
  isContinued: boolean;
  /** Its last paragraph goes on after it. */
  continues: boolean;
}

/** What a model calls its own work, in a line before it. */
const THE_WORK =
  /\bmarkdown\b|\b(?:pdf|(?:pages?|seiten?|páginas?|pagine) \d+|(?:convert|transcrib)ed (?:text|pages?)|(?:transcription|conversion)(?=:| of (?:the |these )?(?:pages?|text|book|document)))\b.*:$/iu;
/** What it offers behind it. */
const MORE_WORK =
  /\b(?:pages? \d+|this helps|(?:me to|i can|i can also|shall i|should i) (?:continue|go on|proceed|convert|transcribe|adjust|format|summari[sz]e|help))\b/i;

const MORE_OPENINGS = /^(here are|below (is|are)|i['’]ve (converted|transcribed))\b/i;

/** Drops a first line such as "Here is the text of pages 1 to 10 in Markdown:". */
function withoutIntroduction(text: string): string {
  const { line, rest } = firstLineOf(text);
  const isOpening = [OPENING, POLITE_OPENING, MORE_OPENINGS].some((opening) => opening.test(line));
  return isOpening && THE_WORK.test(line) ? rest : text;
}

/** What stands in a fence around all of a reply. A book can have fences of its own. */
function withoutFence(text: string): string {
  const [fence, kind] = /^```(markdown|md)?[ \t]*\n/i.exec(text) ?? [];
  if (!fence) return text;
  const end = text.lastIndexOf('\n```');
  if (end < 0) return text.slice(fence.length);
  const isAround = kind || (text.indexOf('\n```') === end && !text.slice(end + 4).trim());
  return isAround ? text.slice(fence.length, end) : text;
}

function withoutMarks(reply: string): Reply {
  const begun = reply.replace(/^\[continued\]\s*/i, '');
  const text = begun.replace(/(?<!\s)\s*\[continues\]$/i, '');
  return { text: text.trim(), isContinued: begun !== reply, continues: text !== begun };
}

/** The text of some pages, without what the model says around it. */
export function readReply(reply: string): Reply {
  const bare = withoutOffer(withoutIntroduction(reply.replace(/^\uFEFF/, '').trim()), MORE_WORK);
  const around = withoutMarks(bare);
  const inside = withoutMarks(withoutFence(around.text));
  return {
    text: inside.text,
    isContinued: around.isContinued || inside.isContinued,
    continues: around.continues || inside.continues,
  };
}

const WHY_REFUSED =
  /\b(?:pages?|pdfs?|copyright\w*|verbatim|(?:assist|help)(?: you)? with (?:that|this)|seiten?|urheberrecht\w*|páginas?|pagine|droits? d['’]auteur|derechos de autor|diritti d['’]autore|direitos autorais)\b/iu;

/** Why a reply holds nothing of its pages; undefined for one that does. */
export function whyNotRead(reply: string): 'blank' | 'refused' | undefined {
  const { text } = readReply(reply);
  if (!text) return 'blank';
  return isRefusal(text, WHY_REFUSED) ? 'refused' : undefined;
}
