import type { CSSProperties, ReactNode } from 'react';

// The parts of the pictures of cloud sync. Each stands around its own place, at (x, y).

interface Place {
  x: number;
  y: number;
}

const TONES = 6;

interface FrameProps {
  label: string;
  isDown: boolean;
  /** Everything is where it belongs. */
  isComplete?: boolean;
  children: ReactNode;
}

/** A cloud above a shelf, with the way between them. */
export const SyncPictureFrame = ({ label, isDown, isComplete = false, children }: FrameProps) => (
  <svg className="sync-picture travel" viewBox="0 0 400 164" role="img" aria-label={label}>
    <SyncArrows isDown={isDown} />
    <SyncCloudShape isLit={isComplete && !isDown} />
    <SyncShelfShape isLit={isComplete && isDown} />
    {children}
  </svg>
);

const SyncArrows = ({ isDown }: { isDown: boolean }) =>
  [16, 384].map((x) => (
    <g key={x} transform={isDown ? `translate(${x} 172) scale(1 -1)` : `translate(${x} 0)`}>
      <path className="way" d="M0 128V44" />
      <path className="way head" d="M-5 49l5-5 5 5" />
    </g>
  ));

const SyncCloudShape = ({ isLit }: { isLit: boolean }) => (
  <path
    className={isLit ? 'cloud-shape lit' : 'cloud-shape'}
    transform="translate(0 9) scale(1 .9)"
    d="M78 72a26 26 0 0 1-6-51a30 30 0 0 1 44-7a46 46 0 0 1 70-3a54 54 0 0 1 84 2a34 34 0 0 1 50 8a26 26 0 0 1 4 51z"
  />
);

const SyncShelfShape = ({ isLit }: { isLit: boolean }) => (
  <path className={isLit ? 'plank lit' : 'plank'} d="M44 153H356" />
);

interface BookProps extends Partial<Place> {
  index: number;
  /** What lies on its cover, if anything. */
  lock?: LockState | undefined;
}

export const SyncBookPicture = ({ index, lock, x = 0, y = 0 }: BookProps) => (
  <g transform={`translate(${x} ${y})`}>
    <g className="book" style={{ '--tone': `var(--cloth-${(index % TONES) + 1})` } as CSSProperties}>
      <rect x="-11" width="22" height="30" rx="1.5" />
      <path d="M-7 0v30M-2 8h8M-2 12h5" />
    </g>
    {lock && <SyncPadlock state={lock} x={7} y={22} scale={0.8} />}
  </g>
);

/** One that is gone fades away, open. */
export type LockState = 'closed' | 'open' | 'gone';

interface PadlockProps extends Place {
  state?: LockState;
  scale?: number;
}

export const SyncPadlock = ({ state = 'closed', x, y, scale = 1 }: PadlockProps) => (
  <g transform={`translate(${x} ${y}) scale(${scale})`}>
    <g className={`lock ${state}`}>
      <path d="M-4 0V-4a4 4 0 0 1 8 0v4" />
      <rect x="-6.5" y="-1" width="13" height="10" rx="2" />
    </g>
  </g>
);

/** A place that a book has not come to yet. */
export const EmptySlot = ({ x, y }: Place) => (
  <rect className="slot" x={x - 11} y={y} width="22" height="30" rx="1.5" />
);

/** The books that have no place of their own, as a count; a dashed outline while there are none. */
export function SyncCountPill({ count, x, y }: Place & { count: number }) {
  const text = count ? `+${count}` : '';
  const width = Math.max(28, 6.4 * text.length + 8);
  return (
    <>
      <rect className={count ? 'pill' : 'slot'} x={x - width / 2} y={y + 6} width={width} height="18" rx="9" />
      {text && (
        <text x={x} y={y + 19}>
          {text}
        </text>
      )}
    </>
  );
}
