import { linkParts } from '../../shared/links.ts';
import { ipcInvoke } from '../app/request.ts';

/** Opens an address in the writer's browser or mail program. */
export const openAddress = (address: string): void => void ipcInvoke('shell:openExternal', address).catch(() => {});

/** A text whose web and mail addresses lead there. */
export const LinkedText = ({ text }: { text: string }) =>
  linkParts(text).map((part) =>
    typeof part === 'string' ? (
      part
    ) : (
      <button key={part.href} type="button" className="link" onClick={() => openAddress(part.href)}>
        {part.text}
      </button>
    ),
  );
