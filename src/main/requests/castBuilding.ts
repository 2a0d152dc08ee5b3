import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ProviderId } from '../../shared/ai/types.ts';
import type { characterRequests } from '../../shared/channels/characters.ts';
import { makePortrait } from '../ai/pictures/makePortrait.ts';
import { listPictureModels, makesPictures } from '../ai/pictures/models.ts';
import { timeoutMs } from '../ai/timeout.ts';
import { asAiWork, type Program, send } from '../app/program.ts';
import { type Handlers, requireAi } from '../app/requests.ts';
import { pathOnShelf } from '../characters/promptFiles.ts';
import { CharacterRuns } from '../characters/run/index.ts';
import { ShownPictures } from '../characters/shownPictures.ts';
import { readWhole } from '../disk.ts';
import { LibraryError, messageOf } from '../libraryError.ts';
import { pictureKind } from '../pictureKind.ts';
import { characterRunsDir, downloadsDir } from '../settings/paths.ts';
import { writeFileAtomic } from '../textFile/index.ts';

/** The least that a long chapter and a picture are waited for, in milliseconds. */
const LEAST_FOR_A_RUN = 240_000;
const LEAST_FOR_A_PORTRAIT = 180_000;
const LARGEST_PICTURE = 40 * 1024 * 1024;

const PICTURE_TYPES = [{ name: 'Pictures', extensions: ['png', 'jpg', 'jpeg', 'webp'] }];
const REPLY_TYPES = [
  { name: 'Zip, Markdown or text', extensions: ['zip', 'md', 'markdown', 'txt'] },
  { name: 'All files', extensions: ['*'] },
];

type BuildingChannel = Extract<
  keyof typeof characterRequests,
  `characters:${'ai' | 'run' | 'portrait'}${string}` | `characters:${'imageModels' | 'prompts' | 'openPrompts'}`
>;

/** Casts with the help of AI: by an agent in the folder, by a chat AI, with the writer's own key; and portraits. */
export function castBuildingHandlers(program: Program): Handlers<BuildingChannel> {
  const { desktop, library } = program;
  const { characters } = library;
  const pictures = new ShownPictures();
  const runs = new CharacterRuns({
    library,
    aiWork: program.aiWork,
    folder: () => characterRunsDir(program.settings.libraryPath),
    send: (progress) => send(program, 'characters:run', progress),
  });
  return {
    async 'characters:prompts'(scope) {
      const dir = await characters.writePrompts(scope);
      return { dir, root: library.root(), rel: pathOnShelf(library, dir) };
    },
    async 'characters:openPrompts'(scope) {
      const dir = await characters.writePrompts(scope);
      await desktop.openFolder(dir).catch((error) => {
        throw new LibraryError('OPEN', messageOf(error));
      });
    },
    'characters:aiChapters': characters.aiChapters,
    async 'characters:aiSaveUpload'(scope, { filePath, ...request }) {
      let made = await characters.aiUpload(scope, { ...request, ...(filePath && { upload: basename(filePath) }) });
      const file = filePath ?? (await chooseUpload(made.upload));
      if (!file) return null;
      // The prompt names the file that the writer will attach.
      if (basename(file) !== made.upload)
        made = await characters.aiUpload(scope, { ...request, upload: basename(file) });
      const { text, ...upload } = made;
      await writeFileAtomic(file, text);
      return { file, ...upload };
    },
    async 'characters:aiImportPick'() {
      const choice = { kind: 'open', title: 'Import what the AI made', types: REPLY_TYPES } as const;
      return (await desktop.showDialog(choice))[0] ?? null;
    },
    'characters:aiImportRead': (scope, { file, text }) =>
      characters.aiImportRead(scope, { ...(file && { file }), ...(text && { text }) }),
    'characters:aiImportCommit': (token, choices) => characters.aiImportCommit(token, choices),

    'characters:runEstimate': (scope, options) => runs.estimate(scope, options),
    'characters:runStart'(scope, { provider, model, bookIds }) {
      const saved = program.settings.providers[provider as ProviderId];
      return runs.start(scope, {
        provider,
        apiKey: saved?.apiKey ?? '',
        model: model || saved?.model || '',
        bookIds,
        timeoutMs: timeoutMs(program.settings, LEAST_FOR_A_RUN),
      });
    },
    'characters:runStop': () => runs.stop(),
    'characters:runDiscard': (scope) => runs.discard(scope),
    'characters:runPlan': (scope) => runs.plan(scope),

    async 'characters:imageModels'(provider) {
      if (!makesPictures(provider)) throw new Error('Unknown provider');
      requireAi(program);
      const { apiKey } = program.settings.providers[provider];
      return asAiWork(program, (signal) => listPictureModels(provider, apiKey, signal));
    },
    async 'characters:portraitMake'({ scope, id, book, provider, model, prompt, reference }) {
      if (!makesPictures(provider)) throw new Error('Unknown provider');
      await characters.portraitSlot(scope, id, book); // a picture that has no place is never paid for
      const order = {
        apiKey: program.settings.providers[provider].apiKey,
        model,
        prompt,
        reference: reference ? await characters.mainPortrait(scope, id) : null,
        timeoutMs: timeoutMs(program.settings, LEAST_FOR_A_PORTRAIT),
      };
      const { data } = await asAiWork(program, (signal) => makePortrait(provider, { ...order, signal }));
      return pictures.show(data);
    },
    async 'characters:portraitPick'() {
      const choice = { kind: 'open', title: 'Choose a portrait', types: PICTURE_TYPES } as const;
      const [file] = await desktop.showDialog(choice);
      if (!file) return null;
      if ((await stat(file)).size > LARGEST_PICTURE)
        throw new LibraryError('BAD_PICTURE', 'That picture is over 40 MB. Choose a smaller one.');
      const bytes = await readWhole(file);
      if (!pictureKind(bytes)) throw new LibraryError('BAD_PICTURE', 'That file isn’t a PNG, JPEG or WebP picture.');
      return pictures.show(bytes);
    },
    'characters:portraitSave': (scope, id, { book, token }) =>
      pictures.keep(token, ({ data, ext }) => characters.savePortrait(scope, id, { book, data, ext })),
    'characters:portraitRemove': characters.removePortrait,
  };

  async function chooseUpload(name: string): Promise<string | undefined> {
    const types = [{ name: 'Text', extensions: ['txt'] }];
    const title = 'Save the file for the AI';
    return (await desktop.showDialog({ kind: 'save', title, at: join(downloadsDir(), name), types }))[0];
  }
}
