import { elementsOf, type XmlNode } from '../xmlTree.ts';
import { textOfNode } from './package.ts';

/** What an e-book says of itself; each field only when it is there. */
export interface EpubDetails {
  language?: string;
  publisher?: string;
  isbn?: string;
  series?: string;
  seriesNumber?: string;
}

export interface EpubMetadata {
  title: string;
  subtitle: string;
  author: string;
  details: EpubDetails;
}

export function readMetadata(metadata: XmlNode | undefined): EpubMetadata {
  const elements = elementsOf(metadata);
  const all = (name: string) => elements.filter((element) => element.name === name && textOfNode(element));
  const first = (name: string) => textOfNode(all(name)[0]);
  /** What another element adds to one, by its id. */
  const refined = ({ attributes }: XmlNode, property: string) =>
    attributes.id === undefined
      ? ''
      : textOfNode(
          elements.find(
            (each) => each.attributes.refines === `#${attributes.id}` && each.attributes.property === property,
          ),
        );
  const named = (name: string) =>
    elements.find(({ attributes }) => attributes.name === name)?.attributes.content?.trim();

  const titles = all('title');
  const titleOf = (type: string) => titles.find((title) => refined(title, 'title-type') === type);
  const creators = all('creator');
  const roleOf = (creator: XmlNode) => creator.attributes.role ?? refined(creator, 'role');
  const authors = creators.filter((creator) => ['aut', ''].includes(roleOf(creator)));
  const collection = all('meta').find(
    (meta) => meta.attributes.property === 'belongs-to-collection' && refined(meta, 'collection-type') !== 'set',
  );
  const details: Record<keyof EpubDetails, string | undefined> = {
    language: first('language'),
    publisher: first('publisher'),
    isbn: all('identifier').map(isbnOf).find(Boolean),
    series: collection ? textOfNode(collection) : named('calibre:series'),
    seriesNumber: collection ? refined(collection, 'group-position') : named('calibre:series_index'),
  };
  return {
    title: textOfNode(titleOf('main') ?? titles.find((title) => refined(title, 'title-type') !== 'subtitle')),
    subtitle: textOfNode(titleOf('subtitle')),
    author: (authors.length ? authors : creators).map(textOfNode).join(', '),
    details: Object.fromEntries(Object.entries(details).filter(([, value]) => value)),
  };
}

/** An identifier's ISBN, when it is one. */
function isbnOf(identifier: XmlNode): string | undefined {
  const text = textOfNode(identifier).replace(/^(?:urn:)?isbn:?\s*/i, '');
  const digits = text.replace(/[-\s]/g, '');
  const isNamed = /isbn/i.test(`${identifier.attributes.scheme} ${textOfNode(identifier)}`);
  return /^97[89]\d{10}$/.test(digits) || (isNamed && /^\d{9}[\dX]$/i.test(digits)) ? text : undefined;
}
