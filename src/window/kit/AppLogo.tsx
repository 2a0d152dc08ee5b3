const INK = '#16324f';
const LEVELS = [0, 1, 2, 3, 4, 5, 6].map((line) => 9 + 8 * line);
const LINES_OF_TEXT = [19.5, 23.5, 27.5, 31.5, 35.5];
const ORBITS = [0, 60, -60];
const ELECTRONS = [
  [45.5, 41],
  [25.25, 29.31],
  [38.75, 29.31],
] as const;

const GRID = LEVELS.map((at) => `M${at} 6v52M6 ${at}h52`).join('');
const TEXT = LINES_OF_TEXT.map((y) => `M13 ${y}h14.5M36.5 ${y}H51`).join('');

/** The product's mark: an open book and an atom on a blueprint. Without a title it is decoration. */
export function AppLogo({ size = 32, title = '' }: { size?: number; title?: string }) {
  return (
    <svg viewBox="0 0 64 64" width={size} height={size} role="img" aria-label={title} aria-hidden={!title}>
      <rect x="1" y="1" width="62" height="62" rx="14" fill={INK} />
      <path d={GRID} stroke="#3f668c" strokeWidth=".5" />
      <path
        d="M31 16.5C25.5 12.8 17 12 9.5 13.6v30C17 42 25.5 42.8 31 46.5zM33 16.5C38.5 12.8 47 12 54.5 13.6v30C47 42 38.5 42.8 33 46.5z"
        fill={INK}
        stroke="#fff"
        strokeWidth="1.6"
        strokeLinejoin="round"
      />
      <path d={TEXT} stroke="#a9c8e8" strokeWidth=".9" />
      <Orbits stroke={INK} strokeWidth={4} />
      <Orbits stroke="#fff" strokeWidth={1.6} />
      {ELECTRONS.map(([x, y]) => (
        <circle key={x} cx={x} cy={y} r="1.8" fill="#fff" stroke={INK} strokeWidth=".65" />
      ))}
      <circle cx="32" cy="41" r="3.1" fill="#ffd24d" stroke={INK} />
    </svg>
  );
}

function Orbits(line: { stroke: string; strokeWidth: number }) {
  return ORBITS.map((turn) => (
    <ellipse key={turn} cx="32" cy="41" rx="13.5" ry="5" transform={`rotate(${turn} 32 41)`} fill="none" {...line} />
  ));
}
