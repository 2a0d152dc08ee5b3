import { aiAllowed } from '../../shared/offline.ts';
import { PrivacyLink } from '../about/PrivacyLink.tsx';
import { useApp } from '../app/context.ts';
import { Icon } from '../kit/Icon.tsx';
import { useSettingsCopy } from './settingsContext.ts';

interface AiOffNoteProps {
  /** Its first sentence: what is off. */
  what: string;
  onOpen: () => void;
}

/** Tells why a tab's features do nothing for now. */
const AiOffNote = ({ what, onOpen }: AiOffNoteProps) => (
  <div className="banner">
    <Icon name="robotOff" />
    <p>{what} Nothing is sent to AI services while Offline mode is set to No AI or Offline.</p>
    <button type="button" className="btn small" onClick={onOpen}>
      Offline mode
    </button>
  </div>
);

/** Whether AI may be used as the program stands, whatever the dialog's copy says. */
export const useAiAllowed = (): boolean => aiAllowed(useApp().settings.offlineMode);

export function OffNote({ what }: Pick<AiOffNoteProps, 'what'>) {
  const { showTab } = useSettingsCopy();
  return !useAiAllowed() && <AiOffNote what={what} onOpen={() => showTab('offline')} />;
}

/** Where what the writer uses these services for goes. */
export const Privacy = ({ children }: { children: string }) => (
  <p className="privacy caption">
    <Icon name="shield" size={14} />
    <span>
      {children} <PrivacyLink />
    </span>
  </p>
);
