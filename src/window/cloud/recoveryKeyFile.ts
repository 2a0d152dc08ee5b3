import { APP_NAME } from '../../shared/brand.ts';

/** The address of a download is given up after so long. */
const HELD_MS = 5000;

const recoveryKeyText = (recoveryKey: string, email: string, now = new Date()): string =>
  [
    `${APP_NAME} cloud sync recovery key`,
    '',
    recoveryKey,
    '',
    `Google account: ${email}`,
    `Created: ${now.toLocaleString()}`,
    '',
    'Keep this key somewhere safe, away from this computer. If you forget your sync password, this key is the only way to open your cloud library.',
  ]
    .map((line) => `${line}\r\n`)
    .join('');

/** Offers the recovery key as a download. */
export function saveRecoveryKeyFile(recoveryKey: string, email: string): void {
  const file = new Blob([recoveryKeyText(recoveryKey, email)], { type: 'text/plain' });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = `${APP_NAME} recovery key.txt`;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), HELD_MS);
}
