import { mix, type Scene, SQUARE } from './storyboard.ts';

type Point = readonly [x: number, y: number, z: number];
type Pen = CanvasRenderingContext2D;

/** The colours of the mark: a blueprint, and the one light in it. */
const INK = '#16324f';
const EDGE = '#24486d';
const GRID = '#3f668c';
const TEXT = '#a9c8e8';
const LINE = '#ffffff';
const LIGHT = '#ffd24d';

/** How far the eye is from the scene, in pixels. */
const DISTANCE = 900;
/** How thick the closed book is. */
const THICKNESS = 18;
const MIDDLE = SQUARE / 2;
/** Half the width of a page: the closed book lies so far beside the spine. */
const HALF_PAGE = 47;
const ORBIT = { radius: 54, tilt: Math.acos(20 / 54), turns: [0, 60, -60] };

const radians = (degrees: number): number => (degrees * Math.PI) / 180;
const steps = (count: number): number[] => Array.from({ length: count + 1 }, (_, at) => at / count);

function turnX([x, y, z]: Point, angle: number): Point {
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
  return [x, y * cos - z * sin, y * sin + z * cos];
}
function turnZ([x, y, z]: Point, angle: number): Point {
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
  return [x * cos - y * sin, x * sin + y * cos, z];
}

/** Draws one moment of the storyboard into the middle of the page. */
export function draw(pen: Pen, scene: Scene): void {
  pen.setTransform(1, 0, 0, 1, 0, 0);
  pen.clearRect(0, 0, pen.canvas.width, pen.canvas.height);
  pen.canvas.style.opacity = String(scene.scene);
  if (scene.scene === 0) return;
  const ratio = pen.canvas.width / pen.canvas.clientWidth;
  pen.setTransform(ratio, 0, 0, ratio, pen.canvas.width / 2, pen.canvas.height / 2);
  pen.lineJoin = 'round';
  pen.lineCap = 'round';
  new Painter(pen, scene).paint();
}

/** Paints from what lies farthest to what is nearest. Points are in the units of the mark, `z` points up from the table. */
class Painter {
  #pen: Pen;
  #scene: Scene;

  constructor(pen: Pen, scene: Scene) {
    this.#pen = pen;
    this.#scene = scene;
  }

  paint(): void {
    this.#paintShadow();
    this.#paintTile();
    this.#paintTable();
    this.#paintBook();
    this.#paintAtom();
  }

  /** Where a point of the scene is on the page. */
  #place([x, y, z]: Point): [number, number] {
    const { tilt, turn, scale, rise } = this.#scene.camera;
    const shift = HALF_PAGE * (1 - this.#scene.open);
    const [across, down, near] = turnX(turnZ([x - MIDDLE - shift, y - MIDDLE, z], radians(turn)), radians(tilt));
    const nearer = DISTANCE / (DISTANCE - near * scale);
    return [across * scale * nearer, down * scale * nearer - rise];
  }

  #trace(points: readonly Point[]): void {
    this.#pen.beginPath();
    for (const point of points) this.#pen.lineTo(...this.#place(point));
  }

  #fill(points: readonly Point[], colour: string, opacity = 1): void {
    if (opacity <= 0) return;
    this.#trace(points);
    this.#pen.globalAlpha = opacity;
    this.#pen.fillStyle = colour;
    this.#pen.fill();
  }

  /** `width` is in the units of the mark, too. */
  #line(points: readonly Point[], colour: string, width: number, opacity = 1): void {
    if (opacity <= 0) return;
    this.#trace(points);
    this.#pen.globalAlpha = opacity;
    this.#pen.strokeStyle = colour;
    this.#pen.lineWidth = width * this.#scene.camera.scale;
    this.#pen.stroke();
  }

  #dot(centre: Point, radius: number, colour: string, opacity = 1): void {
    this.#pen.beginPath();
    this.#pen.arc(...this.#place(centre), radius * this.#scene.camera.scale, 0, 2 * Math.PI);
    this.#pen.globalAlpha = opacity;
    this.#pen.fillStyle = colour;
    this.#pen.fill();
  }

  /** Soft because it is many thin ones, each a little wider. */
  #paintShadow(): void {
    const { open, flat } = this.#scene;
    const left = MIDDLE + 92 * Math.min(0, Math.cos(Math.PI * open)); // under the cover, once it leans over
    for (const part of steps(9)) {
      const grow = 26 * part;
      const corners = roundedSquare(left + 8 - grow, 62 - grow, MIDDLE + 96 + grow, 186 + grow, 10 + grow);
      this.#fill(corners, '#000000', 0.038 * (1 - flat));
    }
  }

  #paintTile(): void {
    this.#fill(roundedSquare(4, 4, 252, 252, 56), INK, this.#scene.tile);
  }

  #paintTable(): void {
    for (let step = -3; step <= 3; step++) {
      const reach = 104 * this.#scene.lines[Math.abs(step)]!;
      if (reach === 0) continue;
      const [at, from, to] = [MIDDLE + 4 + 32 * step, MIDDLE - reach, MIDDLE + reach];
      this.#line(
        [
          [at, from, 0],
          [at, to, 0],
        ],
        GRID,
        2,
      );
      this.#line(
        [
          [from, at, 0],
          [to, at, 0],
        ],
        GRID,
        2,
      );
    }
  }

  #paintBook(): void {
    const { open, turned, flat, leaves, camera } = this.#scene;
    const weight = THICKNESS * (1 - flat);
    const [right, left] = [weight * (1 - turned / 2), (weight * turned) / 2];
    const cover = 180 * open;

    this.#paintSides(0, right);
    this.#paintPage(0, right);
    if (left > 0) this.#paintSides(180, left);

    // What is farther from the eye on its way around the spine lies behind the rest.
    const [eyeX, , eyeZ] = eyeOf(camera);
    const eye = Math.atan2(eyeZ, eyeX);
    const turning = [
      { angle: cover, opacity: 1, isCover: true },
      ...leaves.map((leaf) => ({ ...leaf, isCover: false })),
    ];
    const distance = ({ angle }: { angle: number }) => Math.abs(radians(angle) - eye);
    for (const { angle, opacity, isCover } of turning.sort((a, b) => distance(b) - distance(a))) {
      const height = mix(right, left, angle / 180);
      if (isCover && angle < 90) this.#paintCover(angle, height);
      else if (opacity > 0 && (isCover || angle > 0)) this.#paintPage(angle, height, opacity);
    }
  }

  /** A point of a page or of the cover: so far from the spine, turned around it by the angle. */
  #onLeaf(angle: number, height: number): (away: number, y: number) => Point {
    const [sin, cos] = [Math.sin(radians(angle)), Math.cos(radians(angle))];
    return (away, y) => [MIDDLE + away * cos, y, height + away * sin];
  }

  #paintPage(angle: number, height: number, opacity = 1): void {
    const at = this.#onLeaf(angle, height);
    const outline = pageOutline(this.#scene.open).map(([away, y]) => at(away, y));
    outline.push(outline[0]!);
    this.#fill(outline, INK, opacity);
    this.#line(outline, LINE, mix(3, 6.4, this.#scene.flat), opacity);
    const [eyeX, , eyeZ] = eyeOf(this.#scene.camera);
    const facing = Math.abs(eyeZ * Math.cos(radians(angle)) - eyeX * Math.sin(radians(angle)));
    for (let y = 78; y <= 142; y += 16) this.#line([at(18, y), at(76, y)], TEXT, 3.6 * facing, opacity);
  }

  #paintCover(angle: number, height: number): void {
    const at = this.#onLeaf(angle, height);
    const outline = pageOutline(this.#scene.open).map(([away, y]) => at(away, y));
    outline.push(outline[0]!);
    this.#fill(outline, INK);
    this.#line(outline, LINE, 3);
    const frame = [at(16, 70), at(78, 70), at(78, 164), at(16, 164), at(16, 70)];
    this.#line(frame, TEXT, 2);
    this.#line([at(32, 92), at(62, 92)], TEXT, 4);
    this.#dot(at(47, 128), 7, LIGHT);
  }

  /** The edges of the pages below one half of the book, as far as the eye sees them: at the spine and in front. */
  #paintSides(angle: number, height: number): void {
    if (height < 0.2) return;
    const low = this.#onLeaf(angle, 0);
    const high = this.#onLeaf(angle, height);
    const edge = pageOutline(this.#scene.open);
    const half = edge.length / 2;
    const front = edge.slice(half); // its lower edge, from the outside to the spine
    const outer = edge[half]!;
    const spine = edge.at(-1)!;
    const side = (points: (readonly [number, number])[]) => [
      ...points.map(([away, y]) => low(away, y)),
      ...points.map(([away, y]) => high(away, y)).reverse(),
    ];
    const faces = angle === 0 ? [side([spine, edge[0]!]), side(front)] : [side([outer, edge[half - 1]!]), side(front)];
    for (const face of faces) {
      this.#fill(face, EDGE);
      this.#line([...face, face[0]!], LINE, 2);
    }
  }

  #paintAtom(): void {
    const { rise, settle, flat, particles, trail } = this.#scene.atom;
    if (rise === 0) return;
    const size = mix(mix(0.12, 1.1, rise), 1, settle);
    const centre: Point = [MIDDLE, mix(120, 164, settle), mix(mix(8, 92, rise), 0, settle)];
    const tumble = 1 - settle;
    const inScene = (point: Point): Point => {
      const [x, y, z] = turnX(
        turnZ(point, radians(-150 * (1 - rise) - 30 * tumble)),
        radians(-(130 * (1 - rise) + 50) * tumble),
      );
      return [centre[0] + x * size, centre[1] + y * size, centre[2] + z * size];
    };
    const onOrbit = (orbit: number, degrees: number): Point => {
      const [x, y, z] = turnX([Math.cos(radians(degrees)), Math.sin(radians(degrees)), 0], ORBIT.tilt);
      const { radius } = ORBIT;
      return inScene(turnZ([x * radius, y * radius, z * radius * (1 - flat)], radians(ORBIT.turns[orbit]!)));
    };
    const rings = ORBIT.turns.map((_, orbit) => steps(48).map((part) => onOrbit(orbit, 360 * part)));
    const there = Math.min(rise * 4, 1);
    for (const ring of rings) this.#line(ring, INK, 16 * size, there);
    for (const ring of rings) this.#line(ring, LINE, 6.4 * size, there);
    particles.forEach((angle, orbit) => {
      for (const part of steps(8))
        this.#line(
          [onOrbit(orbit, angle - 80 * trail * part), onOrbit(orbit, angle - 80 * trail * Math.min(part + 0.125, 1))],
          LIGHT,
          6.4 * size,
          there * trail * (1 - part),
        );
    });
    const dots = particles.map((angle, orbit) => onOrbit(orbit, angle));
    for (const dot of dots) this.#dot(dot, 8.4 * size, INK, there);
    this.#dot(centre, 14.4 * size, INK, there);
    for (const dot of dots) this.#dot(dot, 5.8 * size, LINE, there);
    this.#dot(centre, 10.4 * size, LIGHT, there);
  }
}

/** The direction in which the eye is, seen from the table. */
const eyeOf = ({ tilt, turn }: Scene['camera']): Point => turnZ(turnX([0, 0, 1], radians(-tilt)), radians(-turn));

function roundedSquare(left: number, top: number, right: number, bottom: number, radius: number): Point[] {
  const corners = [
    [right - radius, bottom - radius],
    [left + radius, bottom - radius],
    [left + radius, top + radius],
    [right - radius, top + radius],
  ] as const;
  return corners.flatMap(([x, y], corner) =>
    steps(8).map((part): Point => {
      const angle = radians(90 * (corner + part));
      return [x + radius * Math.cos(angle), y + radius * Math.sin(angle), 0];
    }),
  );
}

/**
 * One page, as distances from the spine and heights on the table: the upper edge outwards, then the lower edge back. It is
 * straight in a closed book, and has the curves of the mark in an open one.
 */
function pageOutline(open: number): (readonly [away: number, y: number])[] {
  const curve = (start: readonly number[], straight: number) =>
    steps(10).map((part) => {
      const [a, b, c, d] = start as [number, number, number, number];
      const rest = 1 - part;
      const bend = (p: number, q: number, r: number, s: number) =>
        p * rest ** 3 + 3 * q * rest ** 2 * part + 3 * r * rest * part ** 2 + s * part ** 3;
      return [bend(4 * open, 26, 60, 90), mix(straight, bend(a, b, c, d), open)] as const;
    });
  return [...curve([66, 51.2, 48, 54.4], 56), ...curve([186, 171.2, 168, 174.4], 178).reverse()];
}
