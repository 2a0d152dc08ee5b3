import type { Ink } from '../conformance.ts';

/** The side of the square that the mark is designed on; everything below is in its units. */
const GRID = 64;
const INK = { background: 82, grid: 55, white: 0, lines: 18, core: 30 };

const GRID_LINES = [9, 17, 25, 33, 41, 49, 57];
const TEXT_LINES = [19.5, 23.5, 27.5, 31.5, 35.5];
/** A page of the open book, from its inner top corner; the right one is its mirror image. */
const LEFT_PAGE = 'M31 16.5 C25.5 12.8 17 12 9.5 13.6 L9.5 43.6 C17 42 25.5 42.8 31 46.5 Z';
const RIGHT_PAGE = 'M33 16.5 C38.5 12.8 47 12 54.5 13.6 L54.5 43.6 C47 42 38.5 42.8 33 46.5 Z';

const CENTRE = { x: 32, y: 41 };
const ORBIT = { long: 13.5, short: 5 };
const ORBIT_ANGLES = [0, 60, -60];
/** Each particle sits at one end of an orbit's long axis. */
const PARTICLES = [
  { angle: 0, end: 1 },
  { angle: 60, end: -1 },
  { angle: -60, end: 1 },
].map(({ angle, end }) => {
  const turn = (angle * Math.PI) / 180;
  return { x: CENTRE.x + end * ORBIT.long * Math.cos(turn), y: CENTRE.y + end * ORBIT.long * Math.sin(turn) };
});

/**
 * Draws the program's mark into a square of `size` points with its top-left corner at (x, y). `ink` gives so many per
 * cent black, so that the mark prints the same in every type of PDF.
 */
export function drawLogo(doc: PDFKit.PDFDocument, x: number, y: number, size: number, ink: (k: number) => Ink): void {
  // Colours and line widths come before the shape that they are for: a PDF has no place for them between it and its ink.
  const filling = (name: keyof typeof INK) => doc.fillColor(ink(INK[name]));
  const drawing = (name: keyof typeof INK, width: number) => doc.strokeColor(ink(INK[name])).lineWidth(width);
  const disc = ({ x, y }: { x: number; y: number }, radius: number, name: keyof typeof INK) =>
    filling(name).circle(x, y, radius).fill();

  doc.save();
  doc.translate(x, y).scale(size / GRID);

  filling('background').roundedRect(1, 1, 62, 62, 14).fill();
  drawing('grid', 0.5);
  for (const v of GRID_LINES) doc.moveTo(v, 6).lineTo(v, 58).moveTo(6, v).lineTo(58, v);
  doc.stroke();

  filling('background');
  drawing('white', 1.6).lineJoin('round');
  for (const page of [LEFT_PAGE, RIGHT_PAGE]) doc.path(page).fillAndStroke();
  drawing('lines', 0.9);
  for (const v of TEXT_LINES) doc.moveTo(13, v).lineTo(27.5, v).moveTo(36.5, v).lineTo(51, v);
  doc.stroke();

  const orbits = (width: number, name: keyof typeof INK) => {
    drawing(name, width);
    for (const angle of ORBIT_ANGLES) {
      doc.save().rotate(angle, { origin: [CENTRE.x, CENTRE.y] });
      doc.ellipse(CENTRE.x, CENTRE.y, ORBIT.long, ORBIT.short).stroke();
      doc.restore();
    }
  };
  orbits(4, 'background');
  orbits(1.6, 'white');
  for (const particle of PARTICLES) {
    disc(particle, 2.1, 'background');
    disc(particle, 1.45, 'white');
  }
  disc(CENTRE, 3.6, 'background');
  disc(CENTRE, 2.6, 'core');
  doc.restore();
}
