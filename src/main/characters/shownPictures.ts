import { randomBytes } from 'node:crypto';
import type { ShownPicture } from '../../shared/characters/answers.ts';
import { LibraryError } from '../libraryError.ts';
import { type FittedPicture, fitPortrait } from './fitPortrait.ts';

const MOST = 6;

/** Pictures that the writer looks at and has not kept yet. Only the last ones are held, and none on disk. */
export class ShownPictures {
  readonly #pictures = new Map<string, FittedPicture>();

  async show(bytes: Uint8Array): Promise<ShownPicture> {
    const picture = await fitPortrait(bytes);
    const token = randomBytes(12).toString('hex');
    this.#pictures.set(token, picture);
    for (const oldest of [...this.#pictures.keys()].slice(0, -MOST)) this.#pictures.delete(oldest);
    const { data, mime, width, height } = picture;
    return { token, url: `data:${mime};base64,${Buffer.from(data).toString('base64')}`, width, height };
  }

  /** Keeps a picture by way of `save`. It can be kept once. */
  async keep<Result>(token: string, save: (picture: FittedPicture) => Promise<Result>): Promise<Result> {
    const picture = this.#pictures.get(token);
    if (!picture) throw new LibraryError('GONE', 'That picture is no longer here. Make or choose it again.');
    const result = await save(picture);
    this.#pictures.delete(token);
    return result;
  }
}
