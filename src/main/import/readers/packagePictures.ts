import { posix } from 'node:path';
import type { ImportParagraph, ImportPicture } from '../../../shared/import/paragraphs.ts';
import type { Archive } from './archive.ts';

/** The pictures of a package as they are met: one record for each file, however often it is shown. */
export class PackagePictures {
  readonly #found = new Map<string, Omit<ImportPicture, 'data'>>();

  /** The id of a picture by its path in the package. */
  take(path: string, name = ''): string {
    const picture = this.#found.get(path) ?? {
      id: `img${this.#found.size + 1}`,
      name: name || posix.basename(path),
      ext: path.slice(path.lastIndexOf('.') + 1).toLowerCase(),
    };
    this.#found.set(path, picture);
    return picture.id;
  }

  /** The pictures that paragraphs show. One that is missing, or too large to unpack, costs nobody the text. */
  async load(archive: Archive, paras: readonly ImportParagraph[]): Promise<ImportPicture[]> {
    const shown = new Set(paras.map(({ figure }) => figure?.imageId));
    const loaded: ImportPicture[] = [];
    for (const [path, picture] of this.#found) {
      const data = shown.has(picture.id) ? await archive.read(path).catch(() => null) : null;
      if (data?.length) loaded.push({ ...picture, data });
    }
    return loaded;
  }
}
