/** What is used of the Citation Style Language processor. */
declare module 'citeproc' {
  export interface CslName {
    family?: string;
    given?: string;
    literal?: string;
    suffix?: string;
    'dropping-particle'?: string;
    'non-dropping-particle'?: string;
  }

  export interface CslItem {
    id: string;
    type: string;
    [variable: string]: unknown;
  }

  export interface CslCitationItem {
    id: string;
    locator?: string;
    label?: string;
    prefix?: string;
    suffix?: string;
    'suppress-author'?: boolean;
  }

  export interface CslCitation {
    citationID: string;
    citationItems: CslCitationItem[];
    properties: { noteIndex: number; unsorted?: boolean };
    /** Set by the processor: the items in the order in which they print, with their positions. */
    sortedItems?: [CslItem, CslCitationItem][];
  }

  class Engine {
    constructor(
      system: {
        retrieveLocale(lang: string): string;
        retrieveItem(id: string): CslItem;
        /** Told the `system_id` of each item whose entry is written; what it answers is put after the entry. */
        embedBibliographyEntry(id: string): string;
      },
      style: string,
      lang: string,
      forceLang: boolean,
    );
    readonly opt: { development_extensions: { strict_inputs: boolean } };
    readonly fun: { flipflopper: { processTags(text: { blobs: string }): void } };
    /** What it knows of the citations formatted last. */
    registry: object;
    disambiguate: object;
    setOutputFormat(format: 'html' | 'text'): void;
    /** Forgets everything and formats a list. Answers id, note number and text of each citation. */
    rebuildProcessorState(citations: CslCitation[], format: 'html' | 'text'): [string, number, string][];
    /** Makes these the items of the bibliography. */
    updateItems(ids: string[]): void;
    makeBibliography(only?: {
      include: { field: string; value: string }[];
    }): [parameters: unknown, entries: string[]] | false;
    /** One citation by itself. */
    makeCitationCluster(items: CslCitationItem[]): string;
    /** Formats a citation of the list once more. */
    process_CitationCluster(items: [CslItem, CslCitationItem][], citation: CslCitation): string;
  }

  const CSL: {
    Engine: typeof Engine;
    Registry: new (engine: Engine) => object;
    Disambiguation: new (engine: Engine) => object;
    NAME_VARIABLES: string[];
    DATE_VARIABLES: string[];
  };
  export default CSL;
}
