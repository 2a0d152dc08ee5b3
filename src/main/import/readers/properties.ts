import { decodeXML } from 'entities';

/** What a document's own properties say: the first of the elements with these names that holds text alone. */
export function propertyOf(xml: string, ...names: string[]): string {
  const [, , text = ''] = new RegExp(`<(${names.join('|')})>([^<]*)</\\1>`).exec(xml) ?? [];
  return decodeXML(text).trim();
}
