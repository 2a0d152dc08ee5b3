import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { escaped } from './browser.ts';
import { Shell } from './shell.ts';

/** Shows a failure in a window of its own, for when the program cannot show it; complete when the user has closed it. */
export async function showFailure(title: string, text: string): Promise<void> {
  if (process.platform === 'win32') (await import('./windows.ts')).showFailure(title, text);
  else await showPage(title, text);
}

/** Linux has no message box that is always there. This window needs nothing of the program's own folders. */
async function showPage(title: string, text: string): Promise<void> {
  const profile = await mkdtemp(join(tmpdir(), 'failure-'));
  const shell = await Shell.create({
    profile,
    serve: () => new Response(page(title, text), { headers: { 'content-type': 'text/html; charset=utf-8' } }),
    allowed: /^https:\/\/failure\.invalid\//,
    title,
    onLink: () => {},
  });
  try {
    const window = await shell.open({ url: 'https://failure.invalid/', width: 520, height: 260 });
    if (!window.isClosed) await once(window, 'closed');
  } finally {
    await shell.quit();
    await rm(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
  }
}

const page = (title: string, text: string) => `<!doctype html><meta name="color-scheme" content="light dark">
<title>${escaped(title)}</title>
<style>body { margin: 32px; font: 14px/1.5 system-ui, sans-serif } h1 { font-size: 18px } p { white-space: pre-line }</style>
<h1>${escaped(title)}</h1><p>${escaped(text)}</p>`;
