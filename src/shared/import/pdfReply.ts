import { firstLineOf, isRefusal, opensAnswer, withoutOffer } from '../ai/talk.ts';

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
  const isOpening = opensAnswer(line) || MORE_OPENINGS.test(line);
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
  /\b(?:pages?|pdfs?|copyright\w*|verbatim|(?:assist|help)(?: you)? with (?:that|this)|seiten?|urheberrecht\w*|páginas?|pagine|droits? d['’]auteur|derechos de autor|diritti d['’]autore|direitos autorais|pagina['’]s)\b|[页頁]|ページ|版[权權]|著作権|страниц/iu;
/** Some begin with the reason. */
const WHY_FIRST =
  /^(?:this|these|the|it (?:looks|seems|appears)|no) [^\n]{0,200}\b(?:pages?|pdfs?|copyright\w*)\b[^\n]{0,200}\b(?:i (?:can['’]?t|cannot|won['’]t|am unable to|am not able to) (?:reproduce|transcribe|provide|convert|copy)|(?:attach|upload|share) (?:it|the|them))\b[^\n]{0,200}$/i;
/** In place of the text of blank pages. */
const NO_TEXT =
  /^\W*(?:blank pages?|(?:the|these|this) [^.\n]{0,30}\b(?:pages?|pdf|document) (?:is|are|appears?|contains?|has|have) [^.\n]{0,30}\b(?:blank|empty|(?:no|any) (?:\w+ )?text)|(?:there is )?no (?:\w+ )?text (?:on|in) [^.\n]{0,30}\b(?:pages?|pdf)\b[^.\n]{0,20})\W*$/i;

/** Why a reply holds nothing of its pages; undefined for one that does. */
export function whyNotRead(reply: string): 'blank' | 'refused' | undefined {
  const { text } = readReply(reply);
  if (!text || NO_TEXT.test(text)) return 'blank';
  return isRefusal(text, WHY_REFUSED) || WHY_FIRST.test(text) ? 'refused' : undefined;
}
