import { recordOf } from '../../shared/book/values.ts';
import { offlineMode } from '../../shared/offline.ts';
import type { ComputerChoices, WindowPlace } from '../../shared/settings/types.ts';
import type { UpdateState } from '../../shared/update/types.ts';
import { defaultChoices } from './record.ts';

type Found<Kind> = Partial<Record<keyof Kind, unknown>>;

/** The value if it is one of those, else the fallback. */
export const choice = <Choice extends string>(value: unknown, choices: readonly Choice[], fallback: Choice): Choice =>
  choices.find((known) => known === value) ?? fallback;

/** More than any row of displays has. A browser opens no window that is given a part of a pixel, or billions of them. */
const MOST_PIXELS = 30_000;

function pixels(value: unknown): number | null {
  const number = value === '' || value === null ? Number.NaN : Number(value);
  return Number.isInteger(number) && Math.abs(number) <= MOST_PIXELS ? number : null;
}

function cleanWindow(found: Found<WindowPlace>, usual: WindowPlace): WindowPlace {
  const size = (value: unknown, fallback: number) => {
    const length = pixels(value);
    return length && length > 0 ? length : fallback;
  };
  return {
    width: size(found.width, usual.width),
    height: size(found.height, usual.height),
    x: pixels(found.x),
    y: pixels(found.y),
    maximized: String(found.maximized) === 'true',
  };
}

function cleanUpdates(found: Found<UpdateState>): UpdateState {
  const text = (value: unknown) => (typeof value === 'string' ? value : '');
  const time = (value: unknown) => (Number.isNaN(Date.parse(text(value))) ? '' : text(value));
  const version = text(found.lastRunVersion);
  const server = (['eu', 'us'] as const).find((known) => known === found.lastServer);
  return {
    firstRun: time(found.firstRun),
    lastSuccess: time(found.lastSuccess),
    lastStaleNotice: time(found.lastStaleNotice),
    lastCheck: time(found.lastCheck),
    lastResult: text(found.lastResult).slice(0, 40),
    lastRunVersion: /^\d+\.\d+\.\d+$/.test(version) ? version : '',
    ...(server && { lastServer: server }),
  };
}

/** This computer's choices out of a file that can be edited by hand. What makes no sense is back at its default. */
export function choicesFrom(stored: unknown): ComputerChoices {
  const found: Found<ComputerChoices> = recordOf(stored);
  const usual = defaultChoices();
  const frequencies = ['startup', 'daily', 'weekly', 'monthly', 'never'] as const;
  return {
    window: cleanWindow(recordOf(found.window), usual.window),
    updates: cleanUpdates(recordOf(found.updates)),
    updateFrequency: choice(found.updateFrequency, frequencies, usual.updateFrequency),
    updateServer: choice(found.updateServer, ['auto', 'eu', 'us'], usual.updateServer),
    updateFallback: choice(found.updateFallback, ['ask', 'us', 'never'], usual.updateFallback),
    privacyNotice: typeof found.privacyNotice === 'string' ? found.privacyNotice.slice(0, 20) : usual.privacyNotice,
    showSplash: found.showSplash !== false,
    offlineMode: offlineMode(found.offlineMode),
  };
}
