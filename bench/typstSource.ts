import type { Novel } from '../test/fixtures/novel.ts';

const escaped = (text: string): string =>
  text.replace(/[\\#$*_`<>@=~[\]"'/]/g, String.raw`\$&`).replace(/^[-+\d]/, String.raw`\$&`);

/** A novel as Typst reads it, with the font and the page that ours is given. */
export const typstSource = ({ manifest, paragraphs }: Novel): string => `
#set page(width: 5.5in, height: 8.5in, margin: (y: .75in, inside: .875in, outside: .6in), numbering: "1")
#set text(font: "EB Garamond", size: 11.5pt, lang: "en", hyphenate: true, top-edge: .7em, bottom-edge: -.3em)
#set par(justify: true, first-line-indent: .3in, leading: .4em, spacing: .4em)
#show heading: it => { pagebreak(weak: true); v(2in); align(center, it); v(1in) }
#outline()
${[...manifest.front, ...manifest.body]
  .map(({ id, title }) => `= ${escaped(String(title))}\n\n${paragraphs[id]!.map(escaped).join('\n\n')}`)
  .join('\n\n')}`;
