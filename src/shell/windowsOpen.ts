import { parentPort, workerData } from 'node:worker_threads';
import koffi from 'koffi';

// Opens the file, folder or address it is given. The thread is set up as the system asks for it: some of the programs
// that it may call on, such as mail programs, cannot be reached from another one.
const initialize = koffi.load('ole32.dll').func('int32 CoInitializeEx(void *reserved, uint32 mode)');
koffi.struct('Execution', {
  bytes: 'uint32',
  mask: 'uint32',
  window: 'void *',
  verb: 'str16',
  file: 'str16',
  arguments: 'str16',
  folder: 'str16',
  show: 'int32',
  instance: 'void *',
  items: 'void *',
  kind: 'str16',
  key: 'void *',
  hotKey: 'uint32',
  icon: 'void *',
  process: 'void *',
});
const execute = koffi.load('shell32.dll').func('int32 ShellExecuteExW(Execution *execution)');

const APARTMENT_WITHOUT_OLE1 = 0x2 | 0x4;
/** This thread ends at once, so all must be done by then. */
const UNTIL_DONE = 0x100;
/** Whoever asked says what went wrong. The system's own message would wait for an answer, perhaps behind our window. */
const NO_MESSAGE = 0x400;
const SHOW_NORMAL = 1;

initialize(null, APARTMENT_WITHOUT_OLE1);
const execution = {
  bytes: koffi.sizeof('Execution'),
  mask: UNTIL_DONE | NO_MESSAGE,
  verb: 'open',
  file: workerData as string,
  show: SHOW_NORMAL,
};
parentPort!.postMessage(execute(execution) !== 0);
