/** The marks that converters put around text for HTML or a style sheet. Chapter text has none, and would show them. */

const ATTRIBUTES = String.raw`\{(?:\s*(?:[#.][^\s{}]+|[\w:-]+="[^"]*"))+\s*\}`;
const SPAN = new RegExp(String.raw`\[((?:[^\[\]\\\n]|\\.|\n(?!\n))*)\]${ATTRIBUTES}`, 'g');
const AFTER_LINK = new RegExp(String.raw`\)${ATTRIBUTES}`, 'g');
const AFTER_HEADING = new RegExp(String.raw`^(#{1,6} .*?)[ \t]*${ATTRIBUTES}[ \t]*$`, 'gm');
const FENCE = /^[ \t]*:{3,}(?:[ \t]*[\w-]+|[ \t]*\{.*\})?[ \t]*:*[ \t]*$/gm;

const EMPHASIS: Record<string, string> = { i: '*', em: '*', b: '**', strong: '**' };
const TAG =
  /(?<!\\)<\/?(span|div|section|p|a|u|sup|sub|small|font|center|figure|figcaption|i|em|b|strong)(?:\s[^<>]*)?>/gi;
/** What stands between two lists to keep them apart. */
const SEPARATOR = /^```\{=html\}\n<!-- -->\n```$|<!-- -->/gm;
const PICTURE = /<img\s[^<>]*?src="([^"]*)"[^<>]*>/gi;
/** A line break that nothing follows. */
const LAST_BREAK = /(?<!\\)\\(?=\n[ \t]*(?:\n|$))/g;
const LINE_BREAK = /<br\s*\/?>[ \t]*(?:\n(?!\s*\n))?/gi;

export function withoutForeignMarks(text: string): string {
  let plain = text
    .replace(SEPARATOR, '')
    .replace(PICTURE, '![]($1)')
    .replace(TAG, (_, name: string) => EMPHASIS[name.toLowerCase()] ?? '')
    .replace(LINE_BREAK, '\\\n')
    .replace(LAST_BREAK, '')
    .replace(FENCE, '');
  // One span may stand in another.
  for (let before = ''; before !== plain; ) {
    before = plain;
    plain = plain.replace(SPAN, '$1');
  }
  return plain.replace(AFTER_LINK, ')').replace(AFTER_HEADING, '$1');
}
