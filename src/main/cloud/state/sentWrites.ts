import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { listOf, recordOf } from '../../../shared/book/values.ts';
import { takingTurns } from '../../../shared/inTurn.ts';
import { readWhole } from '../../disk.ts';
import { writeFileAtomic } from '../../textFile/index.ts';

const FILE = 'cloud-sent.json';

/**
 * The numbers of this computer's writes of records, each noted on the disk before it is sent. A write under this computer's
 * id whose number is not here was made by a copy of this computer, or before its disk was restored.
 */
export class SentWrites {
  readonly #dir: string;
  /** By the record's cloud name, the last write that got through and those after it, whose answers were lost. */
  readonly #numbers: Map<string, number[]>;
  readonly #inTurn = takingTurns();

  constructor(dir: string, numbers = new Map<string, number[]>()) {
    this.#dir = dir;
    this.#numbers = numbers;
  }

  static async load(dir: string): Promise<SentWrites> {
    const text = await readWhole(join(dir, FILE), 'utf8').catch(() => '{}');
    try {
      const stored = Object.entries(recordOf(JSON.parse(text)));
      return new SentWrites(dir, new Map(stored.map(([name, numbers]) => [name, listOf(numbers).map(Number)])));
    } catch {
      return new SentWrites(dir);
    }
  }

  has(name: string, number: number): boolean {
    return this.#numbers.get(name)?.includes(number) ?? false;
  }

  /** Notes a write that is to take the place of the one with the number `replaced`. */
  note(name: string, number: number, replaced: number): Promise<void> {
    const open = this.#numbers.get(name)?.filter((sent) => sent > replaced) ?? [];
    this.#numbers.set(name, [...open, number]);
    return this.#inTurn(async () => {
      await mkdir(this.#dir, { recursive: true });
      await writeFileAtomic(join(this.#dir, FILE), JSON.stringify(Object.fromEntries(this.#numbers)));
    });
  }
}
