import { randomBytes } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProviderId } from '../../../shared/ai/types.ts';
import { listOf, recordOf, textOf } from '../../../shared/book/values.ts';
import { type PageRange, PDF_PART_PAGES, PDF_PROVIDERS } from '../../../shared/import/pdfConversion.ts';
import type { ConversionView } from '../../../shared/import/types.ts';
import { makeFolder, namesIn, readWhole, retry } from '../../disk.ts';
import { writeFileAtomic } from '../../textFile/index.ts';
import { convertedName } from './writeOutput.ts';

/** Pages that are asked for together. */
interface ConversionPart extends PageRange {
  /** Its text is saved. */
  done: boolean;
}

type Status = ConversionView['status'];

/** One conversion, as it is kept until the writer discards it. */
export interface ConversionJob {
  version: 1;
  id: string;
  file: string;
  provider: ProviderId;
  model: string;
  pages: number;
  parts: ConversionPart[];
  status: Status;
  usage: { input: number; output: number };
  started: string;
  error?: string;
  output?: string;
  finished?: string;
}

const STATUSES: Status[] = ['running', 'stopped', 'failed', 'done'];
const MOST_PAGES = 100_000;
const ID = /^[0-9a-f]{12}$/;

export function newJob(of: Pick<ConversionJob, 'file' | 'provider' | 'model' | 'pages'>): ConversionJob {
  return {
    version: 1,
    id: randomBytes(6).toString('hex'),
    ...of,
    parts: partsOf(of.pages),
    status: 'running',
    usage: { input: 0, output: 0 },
    started: new Date().toISOString(),
  };
}

const partsOf = (pages: number): ConversionPart[] =>
  Array.from({ length: Math.ceil(pages / PDF_PART_PAGES) }, (_, at) => ({
    from: at * PDF_PART_PAGES + 1,
    to: Math.min(pages, (at + 1) * PDF_PART_PAGES),
    done: false,
  }));

/** The number of the ten pages that a page belongs to, from 1. */
const tenOf = ({ from }: PageRange): number => Math.ceil(from / PDF_PART_PAGES);

/** The stored parts. Ten pages of which some could not be read are several. */
function storedParts(pages: number, value: unknown): ConversionPart[] {
  const stored = Map.groupBy(
    listOf(value)
      .map(recordOf)
      .map(({ from, to, done }) => ({ from: countOf(from), to: countOf(to), done: done === true })),
    tenOf,
  );
  return partsOf(pages).flatMap((ten) => {
    const parts = stored.get(tenOf(ten)) ?? [];
    const follow = parts.every(({ from, to }, at) => to >= from && from === (at ? parts[at - 1]!.to + 1 : ten.from));
    return follow && parts.at(-1)?.to === ten.to ? parts : [ten];
  });
}

const countOf = (value: unknown): number => (Number.isSafeInteger(value) && Number(value) > 0 ? Number(value) : 0);

/** A stored job, whoever wrote the file; null for one that cannot be gone on with. */
function cleanJob(id: string, value: unknown): ConversionJob | null {
  const raw = recordOf(value);
  const [file, error, output, finished] = [raw.file, raw.error, raw.output, raw.finished].map(textOf);
  const provider = PDF_PROVIDERS.find((known) => known === raw.provider);
  const pages = countOf(raw.pages);
  if (raw.version !== 1 || !file || !provider || !pages || pages > MOST_PAGES) return null;
  const usage = recordOf(raw.usage);
  return {
    ...{ version: 1, id, file, provider, model: textOf(raw.model), pages },
    parts: storedParts(pages, raw.parts),
    status: STATUSES.find((status) => status === raw.status) ?? 'stopped',
    usage: { input: countOf(usage.input), output: countOf(usage.output) },
    started: textOf(raw.started),
    ...(error && { error }),
    ...(output && { output }),
    ...(finished && { finished }),
  };
}

/** The conversions of one bookshelf, each in a folder of its own. */
export class JobFolder {
  readonly path: string;

  constructor(path: string) {
    this.path = path;
  }

  #file(id: string, name: string): string {
    return join(this.path, id, name);
  }

  /** Null for a conversion that is not kept, or cannot be read. */
  async load(id: string): Promise<ConversionJob | null> {
    if (!ID.test(id)) return null;
    try {
      return cleanJob(id, JSON.parse(await readWhole(this.#file(id, 'job.json'), 'utf8')));
    } catch {
      return null;
    }
  }

  async save(job: ConversionJob): Promise<void> {
    await makeFolder(this.path);
    await makeFolder(join(this.path, job.id));
    await writeFileAtomic(this.#file(job.id, 'job.json'), JSON.stringify(job, null, 2));
  }

  /** Newest first. */
  async list(): Promise<ConversionJob[]> {
    const jobs = await Promise.all((await namesIn(this.path)).map((name) => this.load(name)));
    return jobs.filter((job) => job !== null).sort((a, b) => b.started.localeCompare(a.started));
  }

  async discard(id: string): Promise<void> {
    if (ID.test(id)) await retry(() => rm(join(this.path, id), { recursive: true, force: true }));
  }

  /** A text is named by its ten pages, and by its first page when it begins within them. */
  #part(id: string, part: PageRange): string {
    const within = (part.from - 1) % PDF_PART_PAGES ? `-${part.from}` : '';
    return this.#file(id, `part-${String(tenOf(part)).padStart(3, '0')}${within}.md`);
  }

  savePart(id: string, part: PageRange, text: string): Promise<void> {
    return writeFileAtomic(this.#part(id, part), text);
  }

  /** Undefined for a text that is gone: it has to be asked for again. */
  loadPart(id: string, part: PageRange): Promise<string | undefined> {
    return readWhole(this.#part(id, part), 'utf8').catch(() => undefined);
  }

  /** Keeps the text of a PDF of which pages are missing. It goes with the conversion. Gives its path. */
  async saveUnfinished({ id, file }: ConversionJob, text: string): Promise<string> {
    const path = this.#file(id, convertedName(file));
    await writeFileAtomic(path, text);
    return path;
  }
}
