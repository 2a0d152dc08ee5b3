import { APP_NAME, COMPANY } from '../../shared/brand.ts';
import { Icon } from '../kit/Icon.tsx';
import { EncryptionDiagram } from './picture/EncryptionDiagram.tsx';

/** Who can read what lies in the cloud: nobody but the writer. */
export function EncryptionNote({ compact = false }: { compact?: boolean }) {
  const text = (
    <>
      <b>End-to-end encrypted.</b> Every book, chapter, picture and note is encrypted on this computer before it is
      sent, with a key made from your sync password (the password you choose when you set up cloud sync).
    </>
  );
  if (compact)
    return (
      <p className="privacy caption">
        <Icon name="lock" />
        <span>{text}</span>
      </p>
    );
  return (
    <>
      <EncryptionDiagram />
      <p>
        {text} Google stores only encrypted data. Your other computers unlock it with that same sync password, and{' '}
        {COMPANY} never receives your books or your password. {APP_NAME} keeps its files in its own private folder in
        your Google Drive and cannot see your other files.
      </p>
    </>
  );
}
