import { composeSuffix, escapeCiteText, parseLocator, unescapeCiteText } from '../../../shared/book/citations.ts';
import { canon, same } from '../../../shared/book/json.ts';
import { makeSourceKey } from '../../../shared/book/references/sources.ts';
import type { CitationItem, LocatorParts, Source } from '../../../shared/book/types.ts';
import { searchKey } from '../../../shared/book/values.ts';
import type { OtherSources } from '../../../shared/references/types.ts';
import type { DialogService } from '../../kit/dialogService.ts';
import { Viewed } from '../../kit/viewed.ts';
import { sourceLine } from '../../references/sourceLine.ts';
import { sourceComplete } from '../../references/sourcePeople.ts';

/** One source of a citation as the dialog has it. */
interface CitationItemForm {
  /** Empty while none is chosen. */
  key: string;
  /** The words before, as the writer reads them. */
  prefix: string;
  suppressAuthor: boolean;
  loc: LocatorParts;
}

const NEW_ITEM: CitationItemForm = {
  key: '',
  prefix: '',
  suppressAuthor: false,
  loc: { volume: '', label: 'page', locator: '', rest: '' },
};

function toForm({ key, prefix, suffix, suppressAuthor }: CitationItem): CitationItemForm {
  const loc = parseLocator(suffix);
  return { key, prefix: unescapeCiteText(prefix), suppressAuthor, loc: { ...loc, label: loc.label || 'page' } };
}

const toItem = ({ key, prefix, suppressAuthor, loc }: CitationItemForm): CitationItem => ({
  key,
  prefix: escapeCiteText(prefix.trim()),
  suffix: composeSuffix(loc),
  suppressAuthor,
});

/** Two sources are the same when these are; when one was changed or cited makes no difference. */
const sourceIdentity = ({ modified, used, ...source }: Source): string => canon(source);

/** A source of another book as one with these sources takes it over: it keeps its key unless that is taken. */
export function copyOf({ modified, used, ...source }: Source, sources: readonly Source[]): Source {
  const ids = sources.map(({ id }) => id);
  return { ...source, id: ids.includes(source.id) ? makeSourceKey(source, ids) : source.id } as Source;
}

const TEMPORARY = '__new';
let newSources = 0;
const isTemporary = ({ id }: Source): boolean => id.startsWith(TEMPORARY);

interface DraftView {
  items: readonly CitationItemForm[];
  /** The one that the writer is at. */
  current: number;
  /** The book's sources as the dialog changes them. */
  sources: readonly Source[];
  isPicking: boolean;
  query: string;
  error: string;
  /** The other books' sources, once they have come. */
  others?: readonly OtherSources[];
}

interface DraftOptions {
  /** What an existing citation holds. */
  items?: readonly CitationItem[] | undefined;
  sources: readonly Source[];
  /** How many times each source is cited elsewhere in the book. */
  uses: ReadonlyMap<string, number>;
  choose: DialogService['choose'];
  /** The book's sources as they are on disk. */
  readSources: () => Promise<readonly Source[]>;
}

interface SettledCitation {
  items: CitationItem[];
  sources: readonly Source[];
  /** The list that the changes were made to. */
  base: readonly Source[];
}

/** A citation while the writer makes or changes it, with the sources that they change on the way. */
export class CitationDraft extends Viewed<DraftView> {
  readonly #options: DraftOptions;
  /** The list of sources that the changes are made to. */
  #base: readonly Source[];
  #start: Pick<DraftView, 'items' | 'sources'>;
  /** What the writer does not touch stays as it was written, be it "4" or "p. 4". */
  readonly #written: Map<CitationItemForm, CitationItem>;

  constructor(options: DraftOptions) {
    const written = options.items?.map((item) => [toForm(item), item] as const) ?? [];
    const items = written.length ? written.map(([form]) => form) : [NEW_ITEM];
    const { sources } = options;
    super({ items, current: 0, sources, isPicking: !options.items, query: '', error: '' });
    this.#options = options;
    this.#base = sources;
    this.#start = { items, sources };
    this.#written = new Map(written);
  }

  #toItem(form: CitationItemForm): CitationItem {
    return this.#written.get(form) ?? toItem(form);
  }

  isDirty(): boolean {
    const { items, sources } = this.getView();
    return !same({ items, sources }, this.#start);
  }

  usesOf = (key: string): number => this.#options.uses.get(key) ?? 0;

  currentItem = (): CitationItemForm => this.getView().items[this.getView().current]!;
  sourceOf = ({ key }: Pick<CitationItemForm, 'key'>): Source | undefined =>
    this.getView().sources.find(({ id }) => id === key);

  // The sources of the citation

  changeItem(changes: Partial<CitationItemForm>): void {
    const { items, current } = this.getView();
    this.show({ items: items.with(current, { ...items[current]!, ...changes }) });
  }

  goTo(current: number): void {
    this.show({ current, isPicking: !this.sourceOf(this.getView().items[current]!), error: '' });
  }

  readonly addItem = (): void => {
    const { items } = this.getView();
    this.show({ items: [...items, NEW_ITEM], current: items.length, isPicking: true });
  };

  removeItem(at: number): void {
    const items = this.getView().items.toSpliced(at, 1);
    this.show({ items, current: 0, isPicking: !this.sourceOf(items[0]!) });
  }

  // Finding a source

  readonly openPicker = (): void => this.show({ isPicking: true });
  readonly closePicker = (): void => this.show({ isPicking: false });
  readonly find = (query: string): void => this.show({ query });
  takeOthers(others: readonly OtherSources[]): void {
    this.show({ others });
  }

  pick(key: string): void {
    this.changeItem({ key });
    this.show({ isPicking: false, query: '', error: '' });
  }

  /** Takes a source over from another book. */
  copy(source: Source): void {
    const { sources } = this.getView();
    const copy = copyOf(source, sources);
    this.show({ sources: [...sources, copy] });
    this.pick(copy.id);
  }

  readonly addSource = (): void => {
    const id = `${TEMPORARY}${++newSources}`;
    this.show({ sources: [...this.getView().sources, { id, type: 'book' }] });
    this.pick(id);
  };

  readonly changeSource = (source: Source): void => {
    this.show({ sources: this.getView().sources.map((one) => (one.id === source.id ? source : one)) });
  };

  /** The sources that the picker offers. */
  found(): { own: Source[]; others: { source: Source; title: string }[] } {
    const { sources, others = [], query } = this.getView();
    const wanted = searchKey(query.trim());
    const matches = (source: Source) => searchKey(`${sourceLine(source)} ${source.id}`).includes(wanted);
    const known = new Set(sources.map(sourceIdentity));
    return {
      own: sources.filter((source) => !isTemporary(source) && matches(source)).sort(byUse),
      others: others.flatMap(({ title, sources }) =>
        sources
          .filter((source) => matches(source) && !known.has(sourceIdentity(source)))
          .map((source) => ({ source, title })),
      ),
    };
  }

  // OK

  /** The citation as it can be formatted now. */
  preview(): CitationItem[] {
    return this.getView()
      .items.filter((item) => {
        const source = this.sourceOf(item);
        return source && sourceComplete(source);
      })
      .map((item) => this.#toItem(item));
  }

  /** What is to be saved; nothing when something is missing, or when the writer goes back to the dialog. */
  async settle(): Promise<SettledCitation | undefined> {
    for (const [current, item] of this.getView().items.entries()) {
      const source = this.sourceOf(item);
      const error = !source
        ? 'Choose a source for this citation, or make a new one.'
        : !sourceComplete(source) && 'A source needs a title or the name of its author.';
      if (!error) continue;
      this.show({ current, isPicking: !source, error });
      return undefined;
    }
    const split = new Set<string>();
    for (const before of this.#base) {
      const source = this.sourceOf({ key: before.id });
      const uses = this.usesOf(before.id);
      if (!source || !uses || sourceIdentity(source) === sourceIdentity(before)) continue;
      const answer = await this.#askAbout(before, uses);
      if (!answer) return undefined;
      if (answer === 'new') split.add(before.id);
    }
    return this.#withKeys(split, await this.#options.readSources());
  }

  #askAbout(source: Source, uses: number): Promise<'everywhere' | 'new' | null> {
    const places = uses === 1 ? 'one other place' : `${uses} other places`;
    return this.#options.choose({
      title: 'Change this source everywhere?',
      message: `${sourceLine(source)} is also cited in ${places} in this book.`,
      options: [
        {
          id: 'everywhere',
          label: `Change it everywhere (${uses + 1} citations)`,
          detail: 'Every citation of it shows the change.',
        },
        {
          id: 'new',
          label: 'Save it as a new source for this citation',
          detail: 'The other citations keep the source as it was.',
        },
      ],
    });
  }

  /**
   * Gives new sources their keys; those in `split` are new ones beside what they were. Another program may have taken a key
   * for another work since the dialog opened.
   */
  #withKeys(split: ReadonlySet<string>, onDisk: readonly Source[]): SettledCitation {
    const { items, sources } = this.getView();
    const cited = new Set(items.map(({ key }) => key));
    const before = new Map(this.#base.map((source) => [source.id, source]));
    const elsewhere = new Map(onDisk.map((source) => [source.id, source]));
    const taken = new Set([
      ...sources.filter((source) => !isTemporary(source)).map(({ id }) => id),
      ...elsewhere.keys(),
    ]);
    const newKeys = new Map<string, string>();
    const withNewKey = (source: Source): Source => {
      const id = makeSourceKey(source, taken);
      taken.add(id);
      newKeys.set(source.id, id);
      return { ...source, id };
    };
    const isTaken = (source: Source) => {
      const other = !before.has(source.id) && elsewhere.get(source.id);
      return Boolean(other) && sourceIdentity(other as Source) !== sourceIdentity(source);
    };

    const kept: Source[] = [];
    const added: Source[] = [];
    for (const source of sources) {
      if (split.has(source.id)) {
        kept.push(before.get(source.id)!);
        added.push(withNewKey(source));
      } else if (!isTemporary(source)) kept.push(isTaken(source) ? withNewKey(source) : source);
      else if (cited.has(source.id)) kept.push(withNewKey(source));
    }
    const settled = items.map((item) => ({ ...this.#toItem(item), key: newKeys.get(item.key) ?? item.key }));
    const used = new Date().toISOString();
    return {
      items: settled,
      base: this.#base,
      sources: [...kept, ...added].map((source) =>
        settled.some(({ key }) => key === source.id) ? { ...source, used } : source,
      ),
    };
  }

  /** The sources are saved. If the dialog stays open, it goes on from there. */
  saved({ items }: SettledCitation, sources: readonly Source[]): void {
    const forms = items.map(toForm);
    for (const [at, form] of forms.entries()) this.#written.set(form, items[at]!);
    this.#base = sources;
    this.#start = { ...this.#start, sources };
    this.show({ items: forms, sources });
  }
}

/** Those cited last come first, those never cited last. */
const byUse = (a: Source, b: Source): number => {
  const [used, other] = [a.used ?? '', b.used ?? ''];
  if (used !== other) return used < other ? 1 : -1;
  return sourceLine(a).localeCompare(sourceLine(b));
};
