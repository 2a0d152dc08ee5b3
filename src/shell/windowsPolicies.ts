import koffi from 'koffi';

// Loaded on Windows only.
const getValue = koffi
  .load('advapi32.dll')
  .func(
    'int32 RegGetValueW(int64 root, str16 key, str16 name, uint32 types, void *type, _Out_ uint32 *value, _Inout_ uint32 *size)',
  );

/** Those for the whole computer come before those for its user. */
const ROOTS = [-0x7ffffffe, -0x7fffffff];
const NUMBER = 0x10;

/** What an administrator has laid down for a program, such as "Microsoft\Edge". */
export function policy(program: string, name: string): number | undefined {
  for (const root of ROOTS) {
    const value: [number] = [0];
    if (getValue(root, `SOFTWARE\\Policies\\${program}`, name, NUMBER, null, value, [4]) === 0) return value[0];
  }
  return undefined;
}
