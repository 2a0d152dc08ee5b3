import { parentPort, workerData } from 'node:worker_threads';
import koffi from 'koffi';
import type { TaskbarClaim } from './taskbar.ts';
import { call, check, guid, ONE_THREAD, out, RELEASE, startCom } from './windowsCom.ts';

const user32 = koffi.load('user32.dll');
const nextWindow = user32.func('uint64 FindWindowExW(uint64 parent, uint64 after, str16 kind, str16 title)');
const processOfWindow = user32.func('uint32 GetWindowThreadProcessId(uint64 window, _Out_ uint32 *process)');
const isVisible = user32.func('int32 IsWindowVisible(uint64 window)');
const propertiesOf = koffi
  .load('shell32.dll')
  .func('int32 SHGetPropertyStoreForWindow(uint64 window, void *interfaceId, _Out_ uint64 *store)');

const PROPERTY_STORE = guid('886d8eeb-8cf2-4446-8d02-cdba1dbdcf99');
const SET_VALUE = 6;
/** The properties of a window that the taskbar goes by, by their number in this family. */
const APP_USER_MODEL = guid('9f4c2855-9f79-4b39-a8d0-e1d42de1d5f3');
const PROPERTY = { command: 2, icon: 3, name: 4, id: 5 };
koffi.struct('PropertyKey', { family: koffi.array('uint8', 16), number: 'uint32' });
koffi.struct('PropertyText', { type: 'uint16', reserved: koffi.array('uint16', 3), text: 'str16', rest: 'uint64' });
const TEXT = 31;

function claim({ browser, ...values }: TaskbarClaim): number {
  startCom(null, ONE_THREAD);
  let claimed = 0;
  for (let window = nextWindow(0, 0, null, null); window; window = nextWindow(0, window, null, null)) {
    const owner = out<number>((to) => processOfWindow(window, to));
    if (owner !== browser || !isVisible(window)) continue;
    const store = BigInt(out<bigint>((to) => check(propertiesOf(window, PROPERTY_STORE, to))));
    // The id comes last: with it, the taskbar looks at the others.
    for (const property of ['command', 'name', 'icon', 'id'] as const)
      call(
        store,
        SET_VALUE,
        'PropertyKey *key, PropertyText *value',
        { family: [...APP_USER_MODEL], number: PROPERTY[property] },
        { type: TEXT, reserved: [0, 0, 0], text: values[property], rest: 0 },
      );
    call(store, RELEASE, '');
    claimed++;
  }
  return claimed;
}

parentPort!.postMessage(claim(workerData as TaskbarClaim));
