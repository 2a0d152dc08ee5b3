/** Pictures brought into the form in which they print. The pixels come from the caller; no file is read here. */
export * from './imageObject.ts';
export * from './jpegFrame.ts';
export * from './pixels.ts';
export * from './png.ts';
export * from './resample.ts';
export * from './tone.ts';
