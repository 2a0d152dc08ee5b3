import { APP_NAME, COMPANY, COMPANY_URL } from '../brand.ts';
import type { ReleaseNote } from '../update/types.ts';
import { verGt } from '../versions.ts';
import { RELEASE_NOTES } from './notes.ts';

export { RELEASE_NOTES };

export const notesFor = (version: string): ReleaseNote | undefined =>
  RELEASE_NOTES.find((entry) => entry.version === version);

/** What is new after an update; without a known earlier version, in this one alone. */
export const notesBetween = (from: string, to: string): ReleaseNote[] =>
  RELEASE_NOTES.filter(({ version }) => (from ? verGt(version, from) && !verGt(version, to) : version === to));

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
const escaped = (text: string): string => text.replace(/[&<>"]/g, (character) => ENTITIES[character]!);

const STYLE = `:root { color-scheme: light dark; font: 17px/1.55 Georgia, serif; color: #1c2733; background: #fff; }
body { max-width: 40rem; margin: 0 auto; padding: 2rem 1.25rem; }
h1, h2 { font-weight: 400; line-height: 1.25; }
h2 { margin: 2.5rem 0 0; }
small, footer, .lead { color: #5a6875; font-size: .85em; }
a { color: #2459c4; }
@media (prefers-color-scheme: dark) {
  :root { color: #e4e9ee; background: #14191f; }
  small, footer, .lead { color: #9aa7b4; }
  a { color: #8fb4ff; }
}`;

/** The notes as a web page of their own, which the update server shows beside the new version. */
export function notesHtml(
  list: readonly ReleaseNote[],
  {
    appName = APP_NAME,
    company = COMPANY,
    url = COMPANY_URL,
  }: { appName?: string; company?: string; url?: string } = {},
): string {
  const name = escaped(appName);
  const sections = list.map(({ version, title, date, items }) => {
    const when = date ? ` <small>${escaped(date)}</small>` : '';
    const headline = title && `\n<p><em>${escaped(title)}</em></p>`;
    const changes = items.map((item) => `<li>${escaped(item)}</li>`).join('\n');
    return `<section id="v${escaped(version)}">
<h2>${name} ${escaped(version)}${when}</h2>${headline}${changes && `\n<ul>\n${changes}\n</ul>`}
</section>`;
  });
  return `<!doctype html>
<html lang="en-US">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${name} release notes</title>
<style>
${STYLE}
</style>
</head>
<body>
<h1>${name} release notes</h1>
<p class="lead">What changed in each version, newest first.</p>
${sections.join('\n')}
<footer><p>${name} · ${escaped(company)} · <a href="${escaped(url)}">${escaped(url.replace(/^https?:\/\//, ''))}</a></p></footer>
</body>
</html>
`;
}
