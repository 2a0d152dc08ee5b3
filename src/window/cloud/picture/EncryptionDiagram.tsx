import '../cloud.css';
import { SyncPadlock } from './shapes.tsx';

const CAPTIONS = ['This computer', 'Locked here', 'Google Drive', 'Unlocked there', 'Other computer'];
const columnOf = (at: number) => 56 + 112 * at;
/** From item to item. */
const WAYS = [
  [92, 138],
  [193, 231],
  [324, 362],
  [422, 468],
];

/** How a book travels: locked before it leaves, unlocked only on the writer's other computer. */
export const EncryptionDiagram = () => (
  <svg
    className="sync-picture"
    viewBox="0 0 560 104"
    role="img"
    aria-label="Your books are locked on this computer, stored locked in Google Drive, and unlocked only on your other computer, with the same sync password."
  >
    {[columnOf(0), columnOf(4)].map((x) => (
      <path key={x} d={`M${x - 26} 16h52v36h-52zM${x - 10} 62h20M${x} 52v10`} />
    ))}
    <SyncPadlock x={columnOf(1)} y={34} scale={1.7} />
    <path
      className="cloud-shape"
      transform={`translate(${columnOf(2)} 40) scale(1.25)`}
      d="M-22 14a11 11 0 0 1-1-22 16 16 0 0 1 30-5 12 12 0 0 1 16 12 8 8 0 0 1-1 15z"
    />
    <SyncPadlock x={columnOf(2)} y={40} />
    <SyncPadlock x={columnOf(3)} y={34} scale={1.7} state="open" />
    {WAYS.map(([from, to]) => (
      <g key={from}>
        <path className="way" d={`M${from} 36H${to}`} />
        <path className="way head" d={`M${to! - 5} 31l5 5-5 5`} />
      </g>
    ))}
    {CAPTIONS.map((caption, at) => (
      <text key={caption} x={columnOf(at)} y="82">
        {caption}
      </text>
    ))}
    <text x={columnOf(2)} y="99" className="still">
      only locked data
    </text>
  </svg>
);
