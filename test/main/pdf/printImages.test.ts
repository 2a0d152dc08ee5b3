import assert from 'node:assert/strict';
import { test } from 'node:test';
import sharp from 'sharp';
import {
  type ConvertedPixels,
  cubicTaps,
  downsample,
  grayForPrint,
  jpegFrame,
  pngFile,
  printSize,
  resample,
  toGray,
  toneCurve,
  toRgb,
  upsample,
} from '../../../src/main/pdf/pictures/printImages/index.ts';

const gray = (width: number, height: number, level: (x: number, y: number) => number): ConvertedPixels => ({
  width,
  height,
  channels: 1,
  data: Uint8Array.from({ length: width * height }, (_, at) => level(at % width, Math.floor(at / width))),
});
const row = (...levels: number[]) => gray(levels.length, 1, (x) => levels[x]!);

test('decoded pixels become gray or colour on white paper', () => {
  const data = Uint8Array.of(0, 0, 255, 255, 10, 20, 30, 0, 0, 0, 0, 51);
  const pixels = { width: 3, height: 1, data };
  assert.deepEqual([...toGray(pixels).data], [54, 255, 204]);
  assert.deepEqual([...toRgb(pixels).data], [255, 0, 0, 255, 255, 255, 204, 204, 204]);
});

test('a picture prints at 300 pixels per inch where it is off by more than half a one', () => {
  const inch = (ppi: number, limit: number, raise: number) =>
    printSize({ width: ppi * 10, height: ppi * 10 }, 720, 720, limit, raise).width;
  assert.deepEqual(
    [300.5, 300.6].map((ppi) => inch(ppi, 300, 0)),
    [3005, 3000],
  );
  assert.deepEqual(
    [299.4, 299.6].map((ppi) => inch(ppi, 0, 300)),
    [3000, 2996],
  );
  assert.equal(inch(600, 0, 0), 6000);
  // The softer direction decides, and both reach the resolution.
  assert.deepEqual(printSize({ width: 100, height: 151 }, 72, 72, 0, 300), { width: 300, height: 453 });
});

test('a picture is reduced by averages and enlarged along a smooth curve', () => {
  const checks = gray(4, 4, (x, y) => (x < 2 ? 10 : 100) + (y < 2 ? 0 : 100));
  assert.deepEqual([...downsample(checks, 2, 2).data], [10, 100, 110, 200]);
  assert.equal(downsample(checks, 2, 4), checks, 'never reduced in one direction only');
  assert.deepEqual([...resample(row(0, 0, 255, 255), { width: 8, height: 1 }).data], [0, 0, 0, 52, 203, 255, 255, 255]);
  assert.deepEqual([...upsample(row(90), 3, 2).data], [90, 90, 90, 90, 90, 90]);
  assert.deepEqual([...cubicTaps(2, 1).at], Array(8).fill(0));
});

test('levels are stretched and corrected for print, but never far', () => {
  const ramp = (from: number, to: number) => gray(200, 1, (x) => Math.round(from + ((to - from) * x) / 199));
  const flat = toneCurve(row(120, 120));
  assert.deepEqual(
    [0, 128, 255].map((level) => flat[level]),
    [10, 144, 255],
  );
  const narrow = toneCurve(ramp(70, 190));
  assert.deepEqual(
    [48, 208].map((level) => narrow[level]),
    [10, 255],
  );

  const own = { auto: false };
  assert.deepEqual([...toneCurve(row(0), own)], [...Array(256).keys()]);
  assert.equal(toneCurve(row(0), { ...own, brightness: 50 })[64], 128);
  assert.deepEqual(
    [64, 192].map((level) => toneCurve(row(0), { ...own, contrast: 50 })[level]),
    [32, 224],
  );
});

test('tones are read off the pixels that the picture has', () => {
  const levels = [60, 60, 60, 60, 200, 200, 200, 200];
  const pixels = { width: 8, height: 1, data: Uint8Array.from(levels.flatMap((level) => [level, level, level, 255])) };
  const curve = toneCurve(toGray(pixels));
  const { width, data } = grayForPrint(pixels, {}, 1, 0.125, 0, 1200);
  assert.equal(width, 17);
  assert.deepEqual([data[0], data[16]], [curve[60], curve[200]]);
});

test('a PNG is read back as it was', async () => {
  const colours = { width: 7, height: 5, channels: 3 as const };
  const data = Uint8Array.from({ length: 105 }, (_, at) => (at * at * 37) % 256);
  for (const img of [gray(9, 4, (x, y) => x * 20 + y), { ...colours, data }]) {
    const { data: read, info } = await sharp(pngFile(img)).raw().toBuffer({ resolveWithObject: true });
    const { width, height } = info;
    assert.deepEqual({ width, height }, { width: img.width, height: img.height });
    const same = img.channels === info.channels ? read : read.filter((_, at) => at % info.channels === 0);
    assert.deepEqual([...same], [...img.data]);
  }
});

test('a JPEG tells its size and colours, a progressive one too', async () => {
  const picture = sharp({ create: { width: 30, height: 20, channels: 3, background: 'red' } });
  const bytes = await picture.jpeg({ progressive: true }).toBuffer();
  assert.deepEqual(jpegFrame(bytes), { width: 30, height: 20, components: 3 });
  assert.equal(jpegFrame(bytes.subarray(0, 40)), undefined);
});
