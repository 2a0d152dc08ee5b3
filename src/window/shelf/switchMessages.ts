import { APP_NAME } from '../../shared/brand.ts';
import type { LibraryCopy, ShelfInfo } from '../../shared/settings/types.ts';
import { countOf } from '../app/format.ts';

/** Why a folder cannot be opened as another bookshelf. */
export function refusal({ isConfig, isBook, inside, contains }: ShelfInfo): string | undefined {
  if (isConfig) return 'That is a bookshelf’s settings folder. Choose the bookshelf folder it belongs to.';
  if (isBook) return 'That folder is a book, not a bookshelf. Choose the folder that holds your book folders.';
  if (inside) return 'That folder is inside the open bookshelf. Choose a folder outside it.';
  if (contains)
    return 'That folder holds the open bookshelf. Choose the bookshelf folder itself, or a folder outside it.';
  return undefined;
}

/** The question before a switch: it says whose settings will be used. */
export function switchQuestion({ path, hasSettings, configDir }: ShelfInfo, note: string) {
  const settings = hasSettings
    ? `It has its own settings (in ${configDir}), and from now on those are used: AI keys, appearance, the editor, export and cloud sync.`
    : `It has no ${APP_NAME} settings yet, so it starts with the default settings: AI keys, appearance, the editor, export and cloud sync are set up as in a new installation.`;
  const closing =
    'This computer’s settings (updates, the startup screen, Offline mode) stay as they are, and the bookshelf you leave keeps its settings for when you switch back.';
  return {
    title: 'Open another bookshelf?',
    message: [`${APP_NAME} will open the bookshelf in\n${path}`, settings, closing, note].filter(Boolean).join('\n\n'),
    confirmLabel: hasSettings ? 'Open it with its settings' : 'Open it with default settings',
    cancelLabel: 'Cancel',
  };
}

/** What was not copied, or nothing when everything was. */
export function copyResultText(result: Partial<LibraryCopy> & { skipped?: unknown }, from: string): string {
  const { copied = 0, archive, failed } = result;
  const names = Array.isArray(result.skipped) ? result.skipped : undefined;
  const skipped = names ? names.length : Number(result.skipped) || 0;
  const failures = Array.isArray(failed) ? failed : [];
  if (!skipped && !failures.length) return '';

  const lines = [`Copied: ${countOf(copied, 'book folder')}${archive ? ', and the archived books' : ''}.`];
  if (skipped) {
    const what = names ? names.join(', ') : countOf(skipped, 'folder');
    lines.push(`Not copied, because the new bookshelf already has a folder with the same name: ${what}.`);
  }
  if (failures.length) {
    lines.push('Could not be copied:', ...failures.slice(0, MOST_LISTED).map((f) => `• ${f.name}: ${f.message}`));
    if (failures.length > MOST_LISTED) lines.push(`• and ${failures.length - MOST_LISTED} more`);
  }
  return [...lines, '', 'The originals are still in', from].join('\n');
}

const MOST_LISTED = 8;
