import { childOf, elementsOf, type XmlNode } from '../xmlTree.ts';

/** What a Word style says itself; what it doesn't say comes from the style that it is based on. */
interface StyleRecord {
  name: string;
  basedOn: string | undefined;
  outline: number | undefined;
  center: boolean | undefined;
  bold: boolean | undefined;
  italic: boolean | undefined;
  pageBreakBefore: true | undefined;
}

export interface ResolvedStyle {
  name: string;
  /** 0 for the title, from 1 on for headings, null for text. */
  level: number | null;
  center: boolean;
  bold: boolean;
  italic: boolean;
  pageBreakBefore: boolean;
}

const MAX_CHAIN = 20;

export const valOf = (node: XmlNode | undefined, name: string): string | undefined =>
  childOf(node, name)?.attributes['w:val'];

/** Whether a property is on; undefined when it is not there. */
export function isOn(properties: XmlNode | undefined, name: string): boolean | undefined {
  const property = childOf(properties, name);
  return property && !/^(?:0|false|off|none)$/i.test(property.attributes['w:val'] ?? '');
}

export const isCentered = (properties: XmlNode | undefined): boolean | undefined =>
  childOf(properties, 'w:jc') && Boolean(valOf(properties, 'w:jc')?.includes('center'));

/** The styles of a document, each with all that it inherits. One that is not defined says nothing. */
export function styleTable(root: XmlNode | undefined): (id: string | undefined) => ResolvedStyle {
  const records = new Map<string, StyleRecord>();
  for (const node of elementsOf(root))
    if (node.name === 'w:style') records.set(node.attributes['w:styleId'] ?? '', recordOf(node));
  const resolved = new Map<string, ResolvedStyle>();
  return (id = '') => {
    const style = resolved.get(id) ?? resolve(records, id);
    resolved.set(id, style);
    return style;
  };
}

function recordOf(node: XmlNode): StyleRecord {
  const [paragraph, run] = [childOf(node, 'w:pPr'), childOf(node, 'w:rPr')];
  const outline = valOf(paragraph, 'w:outlineLvl');
  return {
    name: valOf(node, 'w:name') ?? '',
    basedOn: valOf(node, 'w:basedOn'),
    outline: outline === undefined ? undefined : Number(outline),
    center: isCentered(paragraph),
    bold: isOn(run, 'w:b'),
    italic: isOn(run, 'w:i'),
    pageBreakBefore: isOn(paragraph, 'w:pageBreakBefore') || undefined,
  };
}

function resolve(records: ReadonlyMap<string, StyleRecord>, id: string): ResolvedStyle {
  const chain: StyleRecord[] = [];
  for (let record = records.get(id); record && chain.length < MAX_CHAIN; record = records.get(record.basedOn ?? ''))
    chain.push(record);
  const first = <Key extends keyof StyleRecord>(key: Key) => chain.find((record) => record[key] !== undefined)?.[key];
  const name = chain[0]?.name ?? '';
  return {
    name,
    level: headingLevel(name, first('outline')),
    center: first('center') ?? false,
    bold: first('bold') ?? false,
    italic: first('italic') ?? false,
    pageBreakBefore: first('pageBreakBefore') ?? false,
  };
}

function headingLevel(name: string, outline: number | undefined): number | null {
  if (name.toLowerCase() === 'title') return 0;
  const heading = /^heading (\d)$/i.exec(name)?.[1];
  if (heading) return Number(heading);
  return outline !== undefined && outline >= 0 && outline <= 5 ? outline + 1 : null;
}
