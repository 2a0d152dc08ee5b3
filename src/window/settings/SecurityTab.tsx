import { useState } from 'react';
import { useApp } from '../app/context.ts';
import { ipcInvoke } from '../app/request.ts';
import { useShowError } from '../app/useShowError.ts';
import { useDialogs } from '../kit/dialogService.ts';
import { Icon } from '../kit/Icon.tsx';
import { Toggle } from '../kit/Toggle.tsx';
import { useToast } from '../kit/toast.ts';
import { exportPlainKeys, type KeyEntry, keyEntries, runKeyBackup } from './keyBackup.ts';
import { PassphraseDialog } from './PassphraseDialog.tsx';
import { useSettingsCopy } from './settingsContext.ts';
import { settingsFolder } from './settingsFolder.ts';

const STEPS = {
  export: {
    title: 'Encrypt key backup',
    message: 'Choose a passphrase. You will need it to restore the keys; it cannot be recovered.',
  },
  import: { title: 'Decrypt key backup', message: 'Enter the passphrase used when the backup was saved.' },
} as const;

/** How the API keys are protected, what they are, and how they get to another computer. */
export function SecurityTab() {
  const { bundle } = useApp();
  const { copy, settings } = useSettingsCopy();
  const dialogs = useDialogs();
  const toast = useToast();
  const [step, setStep] = useState<keyof typeof STEPS>();
  const tools = { copy, dialogs, toast, request: ipcInvoke };
  const entries = keyEntries(settings, bundle);
  return (
    <>
      <ProtectionBanner />
      <Toggle
        checked={settings.encryptApiKeys}
        onChange={(encryptApiKeys) => copy.set({ encryptApiKeys })}
        label="Encrypt API keys in the settings file"
        hint="Strongly recommended. Turning this off stores keys as readable text."
      />
      <section className="group">
        <h3>Decrypt and view keys</h3>
        <p className="caption">Shows every key decrypted, so you can copy one or check what is stored.</p>
        <DecryptedKeys entries={entries} />
      </section>
      <section className="group">
        <h3>Move keys to another computer</h3>
        <p className="caption">
          DPAPI-encrypted keys only work for this Windows account. To move them, save a backup encrypted with a
          passphrase (AES-256-GCM, scrypt), then restore it on the other PC.
        </p>
        <div className="row">
          <button type="button" className="btn" disabled={!entries.length} onClick={() => setStep('export')}>
            <Icon name="download" />
            Save encrypted backup…
          </button>
          <button type="button" className="btn" onClick={() => setStep('import')}>
            <Icon name="upload" />
            Restore from backup…
          </button>
          <button
            type="button"
            className="btn quiet"
            disabled={!entries.length}
            onClick={() => void exportPlainKeys(tools)}
          >
            Export unencrypted…
          </button>
        </div>
      </section>
      {step && (
        <PassphraseDialog
          {...STEPS[step]}
          confirm={step === 'export'}
          onClose={() => setStep(undefined)}
          onSubmit={(passphrase) => {
            setStep(undefined);
            void runKeyBackup(step, passphrase, tools);
          }}
        />
      )}
    </>
  );
}

function ProtectionBanner() {
  const { bundle, settings } = useApp();
  if (!settings.encryptApiKeys)
    return (
      <div className="banner warn">
        <Icon name="key" />
        <p>
          API keys stand as readable text in this bookshelf’s <code>settings.xml</code> (in{' '}
          <code>{settingsFolder(bundle)}</code>): their encryption is turned off.
        </p>
      </div>
    );
  return bundle.encryption ? (
    <div className="banner ok">
      <Icon name="key" />
      <p>
        API keys are <b>encrypted</b> in this bookshelf’s <code>settings.xml</code> (in{' '}
        <code>{settingsFolder(bundle)}</code>) with Windows data protection (DPAPI). Only your Windows account on this
        PC can decrypt them — the app does this automatically when it starts.
      </p>
    </div>
  ) : (
    <div className="banner warn">
      <Icon name="key" />
      <p>
        Windows data protection is not available, so new keys are not written to the settings file and last only until
        Marrowleaf closes. Keys that are there as readable text stay as they are.
      </p>
    </div>
  );
}

function DecryptedKeys({ entries }: { entries: readonly KeyEntry[] }) {
  const toast = useToast();
  const showError = useShowError();
  const { areKeysShown, showKeys } = useSettingsCopy();
  if (!areKeysShown)
    return (
      <button type="button" className="btn" disabled={!entries.length} onClick={() => showKeys(true)}>
        <Icon name="eye" />
        Show decrypted keys
      </button>
    );
  const copyKey = ({ name, apiKey }: KeyEntry) =>
    navigator.clipboard.writeText(apiKey).then(() => toast(`${name} key copied.`, { kind: 'success' }), showError);
  return (
    <>
      <dl className="keys">
        {entries.map((entry) => (
          <div key={entry.name}>
            <dt>
              {entry.name}
              {entry.email && <i> · {entry.email}</i>}
            </dt>
            <dd className="copy-line">
              <code>{entry.apiKey}</code>
              <button type="button" className="btn small" onClick={() => copyKey(entry)}>
                <Icon name="copy" size={14} />
                Copy
              </button>
            </dd>
          </div>
        ))}
      </dl>
      <button type="button" className="link" onClick={() => showKeys(false)}>
        Hide keys
      </button>
    </>
  );
}
