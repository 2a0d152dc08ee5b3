/** What a line costs a page, in characters that it could hold instead. */
const LINE = 50;
const ROOM = 40_000_000;

/** Whether one page can hold a text: thirty novels in one chapter, yes. A much longer text would take the page down. */
export function fitsOnPage(text: string): boolean {
  let room = ROOM - text.length;
  for (let at = text.indexOf('\n'); at >= 0 && room >= 0; at = text.indexOf('\n', at + 1)) room -= LINE;
  return room >= 0;
}
