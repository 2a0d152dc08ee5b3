import { readFileSync } from 'node:fs';
import { Data, NtExecutable, NtExecutableResource, Resource } from 'resedit';
import sharp from 'sharp';
import { APP_NAME, COMPANY, COPYRIGHT_NOTICE } from '../../src/shared/brand.ts';

const ICON = 'src/window/icon.svg';
/** In pixels: from the title bar to the largest tiles of the desktop. */
const ICON_SIZES = [16, 20, 24, 32, 40, 48, 64, 256];
const ENGLISH = 1033;
const UNICODE = 1200;
/** The subsystem of programs that open no console. */
const WINDOWS_GUI = 2;

/** The program's icon as a file that Windows reads. */
export async function windowsIcon(): Promise<Buffer> {
  const svg = readFileSync(ICON);
  const pictures = ICON_SIZES.map((size) =>
    sharp(svg, { density: 4 * size })
      .resize(size, size)
      .png()
      .toBuffer(),
  );
  const file = new Data.IconFile();
  file.icons = (await Promise.all(pictures)).map((png, at) => {
    const size = ICON_SIZES[at]!;
    const data = Data.RawIconItem.from(png, size, size, 32);
    return { width: size, height: size, colors: 0, planes: 1, bitCount: 32, data };
  });
  return Buffer.from(file.generate());
}

/** What the installer's last page shows at its side: the icon on a quiet ground. In pixels of a sharp screen. */
const SIDE = { width: 328, height: 628, ground: '#f3f4f6', icon: 144, top: 96 };

/** That picture, in the one format that the installer reads. */
export async function installerPicture(): Promise<Buffer> {
  const { width, height, ground, icon, top } = SIDE;
  const mark = await sharp(readFileSync(ICON), { density: 4 * icon })
    .resize(icon, icon)
    .toBuffer();
  const picture = await sharp({ create: { width, height, channels: 3, background: ground } })
    .composite([{ input: mark, left: (width - icon) / 2, top }])
    .removeAlpha()
    .raw()
    .toBuffer();
  // A bitmap begins at the bottom, and with blue.
  const rows = await sharp(picture, { raw: { width, height, channels: 3 } })
    .flip()
    .recomb([
      [0, 0, 1],
      [0, 1, 0],
      [1, 0, 0],
    ])
    .raw()
    .toBuffer();
  const head = Buffer.alloc(54);
  head.write('BM');
  head.writeUInt32LE(head.length + rows.length, 2);
  head.writeUInt32LE(head.length, 10);
  head.writeUInt32LE(40, 14);
  head.writeInt32LE(width, 18);
  head.writeInt32LE(height, 22);
  head.writeUInt16LE(1, 26);
  head.writeUInt16LE(24, 28);
  return Buffer.concat([head, rows]);
}

/** Node's program for Windows under our own name and icon, and without a console. */
export async function windowsProgram(node: Uint8Array, icon: Uint8Array, version: string): Promise<Buffer> {
  const program = NtExecutable.from(node, { ignoreCert: true });
  program.newHeader.optionalHeader.subsystem = WINDOWS_GUI;
  const resources = NtExecutableResource.from(program);
  const icons = Data.IconFile.from(icon).icons.map(({ data }) => data);
  const [own] = Resource.IconGroupEntry.fromEntries(resources.entries);
  Resource.IconGroupEntry.replaceIconsForResource(resources.entries, own?.id ?? 1, own?.lang ?? ENGLISH, icons);
  const [info] = Resource.VersionInfo.fromEntries(resources.entries);
  if (!info) throw new Error('Node for Windows has no description that could be changed.');
  info.setFileVersion(version, ENGLISH);
  info.setProductVersion(version, ENGLISH);
  info.setStringValues(
    { lang: ENGLISH, codepage: UNICODE },
    {
      FileDescription: APP_NAME,
      ProductName: APP_NAME,
      CompanyName: COMPANY,
      LegalCopyright: COPYRIGHT_NOTICE,
      InternalName: APP_NAME,
      OriginalFilename: `${APP_NAME}.exe`,
    },
  );
  info.outputToResourceEntries(resources.entries);
  resources.outputResource(program);
  return Buffer.from(program.generate());
}
