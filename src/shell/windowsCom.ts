import koffi from 'koffi';

// Objects of the Windows shell (COM): each is a pointer to a table of functions, which are called by their place in it.
export const startCom = koffi.load('ole32.dll').func('int32 CoInitializeEx(void *reserved, uint32 mode)');
/** What the shell's own objects ask for. */
export const ONE_THREAD = 2;

/** The id of an interface or a kind of object, as Windows has it in memory. */
export function guid(text: string): Buffer {
  const [a, b, c, d, e] = text.split('-') as [string, string, string, string, string];
  const little = (hex: string) => Buffer.from(hex, 'hex').reverse();
  return Buffer.concat([little(a), little(b), little(c), Buffer.from(d + e, 'hex')]);
}

/** Fails with the code that Windows has refused with. */
export function check(result: number): void {
  if (result >= 0) return;
  const code = result >>> 0;
  throw Object.assign(new Error(`Windows refused (0x${code.toString(16)}).`), { result: code });
}

export const RELEASE = 2;

const methods = new Map<string, ReturnType<typeof koffi.proto>>();

/** Calls a method by its place in the object's table; `types` are those of its arguments. */
export function call(object: bigint, slot: number, types: string, ...args: unknown[]): void {
  const type = methods.get(types) ?? koffi.proto(`int32 method${methods.size}(uint64 self${types && `, ${types}`})`);
  methods.set(types, type);
  const table = koffi.decode(object, 'uint64') as bigint;
  const method = koffi.decode(BigInt(table) + BigInt(slot * 8), 'void *');
  check(koffi.call(method, type, object, ...args) as number);
}

/** What a function answers by way of a pointer. */
export const out = <T>(run: (holder: T[]) => void): T => {
  const holder = [0 as T];
  run(holder);
  return holder[0]!;
};
