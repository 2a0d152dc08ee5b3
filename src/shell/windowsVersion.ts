import koffi from 'koffi';

// What Windows reads from a program's own record of its version. Loaded when one is checked.
const version = koffi.load('version.dll');
const sizeOf = version.func('uint32 GetFileVersionInfoSizeW(str16 path, void *unused)');
const read = version.func('int32 GetFileVersionInfoW(str16 path, uint32 unused, uint32 length, void *data)');

/** Where the numbers stand in the record, behind its name. */
const NUMBERS = 40;
const MARK = 0xfeef04bd;

/** The version of a program file, such as "1.14.2". Fails for a file that has none. */
export function versionOf(path: string): string {
  const data = Buffer.alloc(sizeOf(path, null));
  if (data.length < NUMBERS + 16 || !read(path, 0, data.length, data) || data.readUInt32LE(NUMBERS) !== MARK)
    throw new Error('The file does not say its version.');
  return [10, 8, 14].map((at) => data.readUInt16LE(NUMBERS + at)).join('.');
}
