// What models say around an answer in spite of all rules. Books have such lines, too, so whoever asks for a text tells by
// its topic whether a line speaks of the task.

/** How an introduction begins. */
export const OPENING =
  /^(here['’]s\b|here is\b|sure[,!]|(the )?(rephrased|rewritten|revised|edited) (passage|version|text)\b)/i;
/** So do people in novels. In other languages, what models begin with there. */
export const POLITE_OPENING =
  /^(certainly|of course|absolutely|i['’]ve (rephrased|revised|reworded|rewritten)|hier ist|hier sind|voici|aquí (tienes|está)|aqui está|ecco|вот)(?!\p{L})|^以下[是为は]/iu;

const OFFER =
  /^((please |just )?let me know|feel free|would you like|do you want|if you['’]d like|if you want|i hope|i can also|(however|instead),? i can|happy to|(shall|should) i (continue|go on|proceed))\b/i;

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

/** Drops a last line such as "Let me know if you'd like another version." */
export function withoutOffer(text: string, topic: RegExp): string {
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
  /^((i['’]m (very |really )?|i am )?sorry|i apologi[sz]e|i['’]m afraid|unfortunately|as an ai\b[^,]*|(es )?tut mir leid|leider|(je suis )?désolée?|lo siento|mi dispiace|desculpe)(?!\p{L})[\s,.]*((but|aber|mais|pero|ma|mas) )?/iu;
const REFUSAL =
  /^(i(['’]m| am)? (can['’]?t|cannot|can not|won['’]t|will not|unable to|not able to|must decline|do(n['’]t| not) (see|have access to))|(ich kann|kann ich)\b[^.]*\bnicht|je ne peux pas|no puedo|non posso|não posso)\b/iu;

/** Whether an answer is nothing but a polite refusal. One that is never prose needs no topic. */
export function isRefusal(reply: string, topic = /(?:)/): boolean {
  const text = withoutOffer(reply, topic).trim();
  const isShortParagraph = !text.includes('\n') && text.length < LONGEST_REFUSAL;
  return isShortParagraph && REFUSAL.test(text.replace(APOLOGY, '')) && topic.test(text);
}
