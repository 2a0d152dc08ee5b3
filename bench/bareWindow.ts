import { Shell } from '../src/shell/index.ts';

// The least that showing a window takes: the shell with a page that has nothing but a word. Prints when it was painted.
const shell = await Shell.create({
  profile: process.argv[2]!,
  serve: () => new Response('<!doctype html><p>Empty</p>', { headers: { 'content-type': 'text/html' } }),
  allowed: /^https:\/\/empty\.invalid\//,
  onLink: () => {},
  offScreen: true,
});
const window = await shell.open({ url: 'https://empty.invalid/', width: 1440, height: 920 });
const painted = await window.evaluate(`new Promise((found) => new PerformanceObserver((list) =>
  found(performance.timeOrigin + list.getEntries().at(-1).startTime)).observe({ type: 'paint', buffered: true }))`);
console.log(painted);
await shell.quit();
process.exit();
