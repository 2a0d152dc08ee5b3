import { useState } from 'react';
import { POLICY_VERSION, PRIVACY_NOTICE } from '../../shared/privacyNotice.ts';
import { useApp } from '../app/context.ts';
import { ipcInvoke } from '../app/request.ts';
import { Icon } from '../kit/Icon.tsx';
import { PrivacyLink } from './PrivacyLink.tsx';

/** Says in a few sentences what leaves the computer, until the writer has read it. */
export function PrivacyNoticeBanner() {
  const { settings, reloadSettings } = useApp();
  const [isRead, setIsRead] = useState(false);
  if (isRead || settings.privacyNotice === POLICY_VERSION) return null;
  const acknowledge = async () => {
    setIsRead(true);
    await ipcInvoke('app:privacy:ack').catch(() => {});
    await reloadSettings().catch(() => {});
  };
  return (
    <section className="banner" aria-label="Privacy">
      <Icon name="shield" />
      <p>
        <b>Your privacy.</b> {PRIVACY_NOTICE}
      </p>
      <PrivacyLink className="btn small quiet" />
      <button type="button" className="btn small main" onClick={() => void acknowledge()}>
        OK
      </button>
    </section>
  );
}
