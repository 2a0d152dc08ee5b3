import { childOf, elementsOf, type XmlNode } from '../xmlTree.ts';

/** What a style says itself; what it doesn't say comes from its parent. */
interface StyleRecord {
  parent: string | undefined;
  display: string;
  center: boolean | undefined;
  breakBefore: boolean | undefined;
  breakAfter: boolean | undefined;
  /** 0 for text that is no heading though the style's parent is one. */
  outline: number | undefined;
  b: boolean | undefined;
  i: boolean | undefined;
  s: boolean | undefined;
}

export interface ResolvedStyle extends Omit<{ [Key in keyof StyleRecord]-?: NonNullable<StyleRecord[Key]> }, 'parent'> {
  /** The looks that the style itself turns on or off. */
  own: Partial<Pick<StyleRecord, 'b' | 'i' | 's'>>;
}

export type StyleFamily = 'paragraph' | 'text';

/** The styles of a document by family and name. One that is not defined says nothing. */
export class StyleTable {
  readonly #records = new Map<string, StyleRecord>();
  readonly #resolved = new Map<string, ResolvedStyle>();

  /** Takes in the styles of a file; they win over those of the files before. */
  collect(root: XmlNode): void {
    for (const group of elementsOf(root)) {
      if (group.name !== 'office:styles' && group.name !== 'office:automatic-styles') continue;
      for (const node of elementsOf(group))
        if (node.name === 'style:style')
          this.#records.set(`${node.attributes['style:family']}:${node.attributes['style:name']}`, recordOf(node));
    }
  }

  resolve(family: StyleFamily, name = ''): ResolvedStyle {
    const key = `${family}:${name}`;
    const style = this.#resolved.get(key) ?? this.#inherit(family, name);
    this.#resolved.set(key, style);
    return style;
  }

  #inherit(family: StyleFamily, name: string): ResolvedStyle {
    const chain = new Set<StyleRecord>();
    let record = this.#records.get(`${family}:${name}`);
    while (record && !chain.has(record)) {
      chain.add(record);
      record = this.#records.get(`${family}:${record.parent}`);
    }
    const records = [...chain];
    const first = <Key extends keyof StyleRecord>(key: Key) => records.find((found) => found[key] !== undefined)?.[key];
    return {
      display: records[0]?.display ?? name,
      center: first('center') ?? false,
      breakBefore: first('breakBefore') ?? false,
      breakAfter: first('breakAfter') ?? false,
      outline: first('outline') ?? 0,
      b: first('b') ?? false,
      i: first('i') ?? false,
      s: first('s') ?? false,
      own: records[0] ?? {},
    };
  }
}

function recordOf(node: XmlNode): StyleRecord {
  const { 'style:name': name = '', 'style:display-name': display = name } = node.attributes;
  const outline = node.attributes['style:default-outline-level'];
  const paragraph = childOf(node, 'style:paragraph-properties')?.attributes ?? {};
  const text = childOf(node, 'style:text-properties')?.attributes ?? {};
  const says = (value: string | undefined, pattern: RegExp) => (value === undefined ? undefined : pattern.test(value));
  return {
    parent: node.attributes['style:parent-style-name'],
    display,
    center: says(paragraph['fo:text-align'], /^center$/),
    breakBefore: says(paragraph['fo:break-before'], /^page$/),
    breakAfter: says(paragraph['fo:break-after'], /^page$/),
    outline: outline === undefined ? undefined : Number(outline) || 0,
    b: says(text['fo:font-weight'], /bold|[6-9]00/),
    i: says(text['fo:font-style'], /italic|oblique/),
    s: says(text['style:text-line-through-style'], /^(?!none$)/),
  };
}
