// What models say around an answer in spite of all rules. Books have such lines, too, so whoever asks for a text tells by
// its topic whether a line speaks of the task.

/** How an introduction begins in English. With a colon at its end, such a line is hardly ever one of a book. */
export const OPENING =
  /^(here['’]s\b|here is\b|here you go\b|sure[,!]|(the )?(rephrased|rewritten|revised|edited)( (passage|version|text)\b|:))/i;
const POLITE_OPENING =
  /^(certainly|of course|absolutely|i['’]ve (rephrased|revised|reworded|rewritten)|hier ist|hier sind|voici|aquí (tienes|está)|aqui está|ecco|вот)(?!\p{L})|^(以下[是为為はが]|[这這]是|こちら[はが])/iu;
/** "Okay," or "Natürlich!" before what models begin with. */
const GREETING = /^[^\s.,!:，！]+(?: [^\s.,!:，！]+){0,5} ?[.,!，！]\s*/u;

/** Whether a line begins as an introduction does, in any language. People in novels begin so, too. */
export const opensAnswer = (line: string): boolean => {
  const greeted = /[:：]$/.test(line) ? line.replace(GREETING, '') : '';
  return [line, greeted].some((words) => OPENING.test(words) || POLITE_OPENING.test(words));
};

const OFFER =
  /^((please |just )?let me know|feel free|would you like|do you want|if you['’]d like|if you want|i hope|i can also|(however|instead),? i can|happy to|(shall|should) i (continue|go on|proceed)|(sag|gib) mir (gerne? )?bescheid|lass mich wissen|(dis|dites)-moi si|n['’]hésite(z)? pas|avísame|dime si|fammi sapere)\b/i;

/** A line as it reads, without emphasis and the marks of a heading. */
export const wordsOf = (line: string): string => line.replace(/[*_#]/g, '').trim();

/** A text without the rule that parts it from what is said of it. */
export function withoutRule(text: string): string {
  const bare = text.trim();
  return bare
    .replace(/^---\n/, '')
    .replace(/\n---$/, '')
    .trim();
}

const POLITE_WORD = /^(sure|certainly|of course|absolutely)[.!]$/i;

/** The line that may introduce an answer, and what it would introduce. "Certainly!" is one line with the next. */
export function firstLineOf(text: string): { line: string; rest: string } {
  const lines = text.split('\n');
  const at = POLITE_WORD.test(wordsOf(lines[0]!)) ? lines.findIndex((line, index) => index > 0 && line.trim()) : 0;
  return { line: wordsOf(lines.slice(0, at + 1).join(' ')), rest: withoutRule(lines.slice(at + 1).join('\n')) };
}

const ANYTHING = /(?:)/;

/** Drops a last line such as "Let me know if you'd like another version." */
export function withoutOffer(text: string, topic = ANYTHING): string {
  const end = text.trimEnd();
  const at = end.lastIndexOf('\n') + 1;
  const line = wordsOf(end.slice(at));
  const isListed = /^\s*[-*•]\s/.test(end.slice(at));
  if (!at || isListed || !OFFER.test(line) || !topic.test(line)) return text;
  return end
    .slice(0, at)
    .trimEnd()
    .replace(/\n\n---$/, '');
}

const LONGEST_REFUSAL = 600;
const APOLOGY =
  /^((i['’]m (very |really )?|i am )?sorry|i apologi[sz]e|i['’]m afraid|unfortunately|as an ai\b[^,]*|(es )?tut mir leid|leider|(je suis )?désolée?|lo siento|mi dispiace|desculpe|很?抱歉|[对對]不起|извините|к сожалению|helaas)(?!\p{L})[\s,.，]*((but|aber|mais|pero|ma|mas|но) |但)?/iu;
const REFUSAL =
  /^(i(['’]m| am)? (can['’]?t|cannot|can not|won['’]t|will not|unable to|not (able|going) to|not comfortable|(must|need to|have to) decline|do(n['’]t| not) (see|have (access|the ability) to))|(ich kann|kann ich)\b[^.]*\bnicht|je ne peux pas|no puedo|non posso|não posso|ik kan\b[^.]*\bniet)\b|^(我(无法|無法|不能)|我?申し訳(ありません|ございません)が|(я )?не могу)/iu;
/** What a refusal goes on with in a paragraph of its own. */
const ALTERNATIVE = /^(i can|i could|i['’]d be (happy|glad)|what i can|instead|alternatively|here['’]s what i can)\b/i;

/** Whether an answer is nothing but a polite refusal. One that is never prose needs no topic. */
export function isRefusal(reply: string, topic = ANYTHING): boolean {
  const [first = '', next = ''] = reply.trim().split(/\n\s*\n/);
  const isFollowed = reply.length < 2 * LONGEST_REFUSAL && ALTERNATIVE.test(next);
  const text = isFollowed ? first : withoutOffer(reply).trim();
  const isShortParagraph = !text.includes('\n') && text.length < LONGEST_REFUSAL;
  return isShortParagraph && REFUSAL.test(text.replace(APOLOGY, '')) && topic.test(text);
}
