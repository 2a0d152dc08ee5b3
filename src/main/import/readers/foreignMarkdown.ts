/** The marks that converters put around text for HTML or a style sheet. Chapter text has none, and would show them. */

const ATTRIBUTE = String.raw`(?:[#.][^\s{}]+|[\w:-]+=(?:"[^"]*"|[^\s{}"]+))`;
const ATTRIBUTES = String.raw`\{\s*${ATTRIBUTE}(?:\s+${ATTRIBUTE})*\s*\}`;
/** What opens, closes or ends a span: none goes on behind a blank line. */
const SPAN_PART = new RegExp(String.raw`\\.|\n\n|\[|\](?:${ATTRIBUTES})?`, 'gs');
const AFTER_LINK = new RegExp(String.raw`\)${ATTRIBUTES}`, 'g');
const HEADING = /^#{1,6} .*$/gm;
const AT_END = new RegExp(String.raw`(?<![ \t])[ \t]*${ATTRIBUTES}[ \t]*$`);
const FENCE = /^[ \t]*:{3,}(?!:)(?:[ \t]*(?:[\w-]+|\{.*\}))?(?:[ \t]*:+)?[ \t]*$/gm;

const EMPHASIS: Record<string, string> = { i: '*', em: '*', b: '**', strong: '**' };
/** The address of a picture can stand in such brackets, too: `![](<p 8.png>)`. */
const TAG =
  /(?<!\\|\]\(|\]:[ \t])<\/?(span|div|section|p|a|u|sup|sub|small|font|center|figure|figcaption|i|em|b|strong)(?:\s[^<>]*)?>/gi;
/** What stands between two lists to keep them apart. */
const SEPARATOR = /^```\{=html\}\n<!-- -->\n```$|<!-- -->/gm;
const PICTURE = /<img\s[^<>]*>/gi;
/** Note programs name a picture so, with its width or some words behind a bar: `![[quay.png|300]]`. */
const EMBED = /!\[\[([^[\]|\n]+\.(?:png|jpe?g|gif|webp|bmp|svg|tiff?|heic))(?:\|([^[\]\n]*))?\]\]/gi;
/** A line of a poem, which pandoc writes behind a bar. Those of a table have more of them. */
const VERSE = /^\|(?: ([^|\n]*))?$/gm;
/** A line break that nothing follows. */
const LAST_BREAK = /(?<!\\)\\(?=\n[ \t]*(?:\n|$))/g;
/** "[Anna]: Yes." is read as the address of a link, but is none. */
const NO_ADDRESS = /^ {0,3}(?=\[[^\]^\n][^\]\n]*\]:[ \t]*(?!\S*(?:[/#:<]|\.\w))\S)/gm;
const LINE_BREAK = /<br\s*\/?>[ \t]*(?:\n(?!\s*\n))?/gi;

export function withoutForeignMarks(text: string): string {
  const plain = text
    .replace(SEPARATOR, '')
    .replace(PICTURE, (tag) => {
      const [, quoted, source = quoted] = /\ssrc=(?:"([^"]*)"|'([^']*)')/i.exec(tag) ?? [];
      return source === undefined ? tag : `![](<${source}>)`;
    })
    .replace(EMBED, (_, source: string, words = '') => `![${/^\d+(?:x\d+)?$/.test(words) ? '' : words}](<${source}>)`)
    .replace(TAG, (_, name: string) => EMPHASIS[name.toLowerCase()] ?? '')
    .replace(VERSE, (_, line = '') => `${line.trimEnd()}\\`)
    .replace(LINE_BREAK, '\\\n')
    .replace(LAST_BREAK, '')
    .replace(FENCE, '');
  return withoutSpans(plain)
    .replace(AFTER_LINK, ')')
    .replace(HEADING, (line) => line.replace(AT_END, ''))
    .replace(NO_ADDRESS, '\\');
}

/** Leaves of each span what it holds. One may stand in another. */
function withoutSpans(text: string): string {
  const pieces: string[] = [];
  let open: number[] = [];
  let end = 0;
  for (const { 0: part, index } of text.matchAll(SPAN_PART)) {
    pieces.push(text.slice(end, index), part);
    end = index + part.length;
    if (part === '[') open.push(pieces.length - 1);
    else if (part === '\n\n') open = [];
    else if (part[0] === ']') {
      const start = open.pop();
      if (start !== undefined && part.length > 1) pieces[start] = pieces[pieces.length - 1] = '';
    }
  }
  return pieces.join('') + text.slice(end);
}
