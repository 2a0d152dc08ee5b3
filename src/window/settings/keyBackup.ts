import type { DetectorId, ProviderId } from '../../shared/ai/types.ts';
import type { ApiKeyMap, SettingsBundle, WindowSettings } from '../../shared/settings/types.ts';
import { countOf } from '../app/format.ts';
import { type ipcInvoke, messageOf } from '../app/request.ts';
import type { DialogService } from '../kit/dialogService.ts';
import type { Toast } from '../kit/toast.ts';
import type { SettingsCopy } from './settingsCopy.ts';

interface BackupTools {
  copy: SettingsCopy;
  request: typeof ipcInvoke;
  dialogs: Pick<DialogService, 'confirm'>;
  toast: Toast;
}

export interface KeyEntry {
  name: string;
  apiKey: string;
  email?: string | undefined;
}

/** Every key that is set, with the name of its service. */
export const keyEntries = (
  { providers, detectors }: WindowSettings,
  bundle: Pick<SettingsBundle, 'providerIds' | 'providers' | 'detectorIds' | 'detectors'>,
): KeyEntry[] =>
  [
    ...bundle.providerIds.map((id) => ({ name: bundle.providers[id].name, apiKey: providers[id].apiKey })),
    ...bundle.detectorIds.map((id) => ({ name: bundle.detectors[id].name, ...detectors[id] })),
  ].filter(({ apiKey }) => apiKey);

/** Saves the keys as they were last saved, or takes those of a backup into the dialog, where they wait to be saved. */
export async function runKeyBackup(step: 'export' | 'import', passphrase: string, tools: BackupTools): Promise<void> {
  const { copy, request, toast } = tools;
  try {
    if (step === 'export') {
      const saved = await request('keys:exportBackup', passphrase);
      if (!saved.canceled) tellOfFile(`Encrypted backup saved with ${countOf(saved.count, 'key')}.`, saved.file, tools);
      return;
    }
    const restored = await request('keys:importBackup', passphrase);
    if (restored.canceled) return;
    takeKeys(copy, restored.keys);
    const count = Object.keys(restored.keys).length;
    toast(`Restored ${count} key(s). Click “Save settings” to keep them.`, { kind: 'success' });
  } catch (error) {
    toast(messageOf(error), { kind: 'error' });
  }
}

export async function exportPlainKeys(tools: BackupTools): Promise<void> {
  const isMeant = await tools.dialogs.confirm({
    title: 'Export unencrypted keys?',
    message:
      'This saves every API key in a readable file. Anyone who opens that file can use your accounts. Save your settings first if you just changed keys.',
    confirmLabel: 'Export',
    danger: true,
  });
  if (!isMeant) return;
  try {
    const saved = await tools.request('keys:exportPlain');
    if (!saved.canceled) tellOfFile(`Saved ${countOf(saved.count, 'key')} (unencrypted).`, saved.file, tools);
  } catch (error) {
    tools.toast(messageOf(error), { kind: 'error' });
  }
}

function tellOfFile(message: string, file: string, { toast, request }: BackupTools): void {
  const showFile = () => void request('shell:showItem', file).catch(() => {});
  toast(message, { kind: 'success', action: { label: 'Show in folder', onClick: showFile } });
}

/** An entry of a service that this version does not know is passed over. */
function takeKeys(copy: SettingsCopy, keys: ApiKeyMap): void {
  for (const [name, { apiKey, email, model }] of Object.entries(keys)) {
    const { providers, detectors } = copy.getView().settings;
    const [kind, id = ''] = name.split('.');
    const others = { ...(email && { email }), ...(model && { model }) };
    if (kind === 'provider' && Object.hasOwn(providers, id))
      copy.setProvider(id as ProviderId, { apiKey, ...(model && { model }) });
    if (kind === 'detector' && Object.hasOwn(detectors, id)) copy.setDetector(id as DetectorId, { apiKey, ...others });
  }
}
