import { useCallback, useEffect, useState } from 'react';
import { APP_NAME } from '../../shared/brand.ts';
import type { UpdateCheckResult, UpdateInfo, UpdateRequest } from '../../shared/update/types.ts';
import { UPDATE_FREQUENCIES, UPDATE_SERVERS } from '../../shared/updateFeed.ts';
import { PrivacyLink } from '../about/PrivacyLink.tsx';
import { ipcInvoke } from '../app/request.ts';
import { Field, Select } from '../kit/Field.tsx';
import { Icon } from '../kit/Icon.tsx';
import { Loading, Spinner } from '../kit/Spinner.tsx';
import { askForUpdate, openUpdatePrompt } from '../updates/check.ts';
import { AUTO_SERVER_REASONS, formatCheckTime, updateResultText } from '../updates/wording.ts';
import { useSettingsCopy } from './settingsContext.ts';

const FALLBACKS = [
  { id: 'ask', label: 'Ask me before using the US server' },
  { id: 'us', label: 'Use the US server without asking' },
  { id: 'never', label: 'Never use the US server' },
] as const;

/** The version, the checks for a newer one, and where and when they are made. */
export function UpdatesTab() {
  const { copy, settings } = useSettingsCopy();
  const { updateServer, updateFallback, updateFrequency } = settings;
  const [info, setInfo] = useState<Partial<UpdateInfo>>();
  const refresh = useCallback(() => {
    ipcInvoke('update:info').then(setInfo, () => setInfo({ active: false }));
  }, []);
  useEffect(refresh, [refresh]);
  if (!info) return <Loading />;

  const { auto, labels, urls } = info;
  const server = updateServer === 'eu' || updateServer === 'us' ? updateServer : (auto?.id ?? 'us');
  const nameOf = (id: 'eu' | 'us') => labels?.[id] ?? id;
  const servers = UPDATE_SERVERS.map(({ id, label }) => ({
    id,
    label: id === 'auto' && auto ? `Automatic — ${nameOf(auto.id)}` : label,
  }));
  const reason = auto && updateServer === 'auto' && (AUTO_SERVER_REASONS[auto.reason]?.(auto) ?? 'automatically');
  return (
    <>
      <section className="flow">
        <h3 className="book-title">
          {APP_NAME} {info.version}
        </h3>
        {info.active ? (
          <Checks info={info} onChecked={refresh} />
        ) : (
          <p className="muted">Update checks are switched off in this copy of the app.</p>
        )}
      </section>
      <div className="group form">
        <Field label="Update server" wide>
          <Select value={updateServer} options={servers} onChange={(id) => copy.set({ updateServer: id })} />
        </Field>
        {server === 'eu' && (
          <Field label="If the European server can’t be reached" wide>
            <Select value={updateFallback} options={FALLBACKS} onChange={(id) => copy.set({ updateFallback: id })} />
          </Field>
        )}
        <p className="caption wide">
          {reason && `Chosen ${reason}. `}Automatic uses the US server in the United States and its territories, and the
          Frankfurt server everywhere else. Nothing is sent anywhere to decide this. Whatever is chosen here, you can
          pick either server each time an update is offered; its release notes come from the server you pick.
        </p>
        <Field label="Check for updates automatically" wide>
          <Select
            value={updateFrequency}
            options={UPDATE_FREQUENCIES}
            onChange={(id) => copy.set({ updateFrequency: id })}
          />
        </Field>
        <p className="caption wide">
          With the startup screen on (General tab), the check runs while it shows and the screen tells you the result.
          With it off, the check runs quietly a few seconds after {APP_NAME} opens: if you are offline it says nothing,
          and if the European server can’t be reached it does what you chose above. If no check succeeds for six months
          you’ll be reminded to connect to the internet (not when checks are set to Never). “Check for updates now”
          works at any time.
        </p>
      </div>
      <p className="privacy caption">
        <Icon name="shield" size={14} />
        <span>
          An update check asks our update server ({nameOf(server)}, hosted by Amazon Web Services) for the latest
          version. Like any web request it reveals your IP address; nothing else about you or your books is sent, and we
          keep no record of it. <PrivacyLink />
        </span>
      </p>
      {urls?.[server] && (
        <p className="caption">
          Update source: <code>{urls[server]}</code>
        </p>
      )}
    </>
  );
}

interface ChecksProps {
  info: Partial<UpdateInfo>;
  onChecked: () => void;
}

/** How the checks went, and a new one. It asks by the settings as they are saved. */
function Checks({ info: { lastCheck = '', lastResult = '', lastSuccess = '' }, onChecked }: ChecksProps) {
  const { discardAndClose } = useSettingsCopy();
  const [isChecking, setIsChecking] = useState(false);
  const [result, setResult] = useState<UpdateCheckResult>();
  const check = async (options?: UpdateRequest) => {
    setIsChecking(true);
    setResult(undefined);
    setResult(await askForUpdate(options));
    setIsChecking(false);
    onChecked();
  };
  const offer = (found: Extract<UpdateCheckResult, { status: 'available' }>) => {
    discardAndClose();
    setTimeout(() => openUpdatePrompt({ kind: 'available', ...found }));
  };
  const canFallback = result?.status === 'error' && result.canFallback;
  return (
    <>
      <dl className="pairs beside">
        <dt>Last checked</dt>
        <dd>{lastCheck ? `${formatCheckTime(lastCheck)} — ${updateResultText(lastResult)}` : 'Not checked yet'}</dd>
        <dt>Last successful check</dt>
        <dd>{formatCheckTime(lastSuccess) || 'Never'}</dd>
      </dl>
      <div className="row" role="status">
        <button type="button" className="btn" disabled={isChecking} onClick={() => void check()}>
          {isChecking ? <Spinner /> : <Icon name="refresh" />}
          Check for updates now
        </button>
        {result?.status === 'latest' && (
          <span className="tested ok">
            <Icon name="check" size={14} /> You have the latest version ({result.version}).
          </span>
        )}
        {result?.status === 'error' && !canFallback && (
          <span className="error">
            <Icon name="alert" size={14} /> {result.message} Check the internet connection and try again.
          </span>
        )}
        {result && 'fellBack' in result && result.fellBack && (
          <small className="caption">The European server could not be reached, so the US server was used.</small>
        )}
      </div>
      {canFallback && (
        <div className="banner warn" role="alert">
          <Icon name="alert" />
          <p>
            {result.message} The same updates are on our US server; checking there sends your IP address to Amazon Web
            Services in the United States.
          </p>
          <button
            type="button"
            className="btn small"
            disabled={isChecking}
            onClick={() => void check({ server: 'us' })}
          >
            Check the US server
          </button>
        </div>
      )}
      {result?.status === 'available' && (
        <div className="banner ok" role="status">
          <Icon name="download" />
          <p>
            {APP_NAME} <b>{result.version}</b> is available (you have {result.current}).
          </p>
          <button type="button" className="btn main small" onClick={() => offer(result)}>
            Update now…
          </button>
        </div>
      )}
    </>
  );
}
