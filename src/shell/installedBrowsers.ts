import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { forbiddingPolicy } from './policies.ts';

interface Kind {
  name: string;
  /** Where it may be installed. */
  files: string[];
  /** Where the administrator of the computer lays down what it may do. */
  policies: string;
}

const inPrograms = (file: string) =>
  ['PROGRAMFILES(X86)', 'PROGRAMFILES', 'LOCALAPPDATA'].map((root) => join(process.env[root] ?? '', file));

const onWindows = (): Kind[] => [
  {
    name: 'Microsoft Edge',
    files: inPrograms('Microsoft/Edge/Application/msedge.exe'),
    policies: 'Microsoft\\Edge',
  },
  {
    name: 'Google Chrome',
    files: inPrograms('Google/Chrome/Application/chrome.exe'),
    policies: 'Google\\Chrome',
  },
];

const inPath = (name: string) =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .filter(Boolean)
    .map((folder) => join(folder, name));

/** Debian's own file first: what stands in the path there is a script that starts it. */
const DEBIAN_BROWSER = '/usr/lib/chromium/chromium';

function onLinux(): Kind[] {
  const chromium = {
    name: 'Chromium',
    files: [DEBIAN_BROWSER, ...inPath('chromium'), ...inPath('chromium-browser')],
    policies: '/etc/chromium/policies/managed',
  };
  const others = [
    { name: 'Google Chrome', files: inPath('google-chrome'), policies: '/etc/opt/chrome/policies/managed' },
    { name: 'Microsoft Edge', files: inPath('microsoft-edge'), policies: '/etc/opt/edge/policies/managed' },
  ];
  return existsSync(DEBIAN_BROWSER) ? [chromium, ...others] : [...others, chromium];
}

const NONE =
  'The program shows its windows with a browser of the Chromium family, and none is installed. Install Microsoft Edge, Google Chrome or Chromium.';

/**
 * The browsers that can show windows, the best first; `SHELL_BROWSER` in the environment names another one. Fails with a
 * sentence that says what to install, or what to ask for.
 */
export function findBrowsers(): string[] {
  const chosen = process.env.SHELL_BROWSER;
  if (chosen && existsSync(chosen)) return [chosen];
  const kinds = process.platform === 'win32' ? onWindows() : onLinux();
  const installed = kinds.flatMap(({ name, files, policies }) => {
    const file = files.find(existsSync);
    return file ? [{ name, file, policy: forbiddingPolicy(policies) }] : [];
  });
  if (!installed.length) throw new Error(NONE);
  const allowed = installed.filter(({ policy }) => !policy).map(({ file }) => file);
  if (allowed.length) return allowed;
  const refusals = installed.map(({ name, policy }) => `${name} (${policy})`).join(' and ');
  throw new Error(
    `The program shows its windows with an installed browser, but a policy of this computer does not allow that for ${refusals}. Ask whoever looks after the computer to allow it, or to install another browser.`,
  );
}
