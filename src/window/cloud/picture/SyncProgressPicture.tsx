import './picture.css';
import { useState } from 'react';
import type { SyncProgress } from '../../../shared/cloud/types.ts';
import { countOf } from '../../app/format.ts';
import { SyncIdlePicture } from './SyncIdlePicture.tsx';
import { EmptySlot, type LockState, SyncBookPicture, SyncCountPill, SyncPictureFrame } from './shapes.tsx';
import { columnOf, heightOf, isUsable, MOST_BOOKS, rowsOf, type Travel, travelOn } from './travel.ts';
import { useReducedMotion } from './useReducedMotion.ts';

/** The padlock of a book that comes down opens before it arrives. */
const OPENS_AT = 0.45;

interface SyncProgressPictureProps {
  progress: SyncProgress | null | undefined;
  /** This computer gets its books from the cloud. */
  joining?: boolean;
}

/** Books travel between the shelf and the cloud, one after another. When the sync ends, the picture stays as it was. */
export function SyncProgressPicture({ progress, joining = false }: SyncProgressPictureProps) {
  const [drawn, setDrawn] = useState<{ progress: SyncProgress; travel: Travel }>();
  const isRunning = isUsable(progress);
  if (isRunning && progress !== drawn?.progress) setDrawn({ progress, travel: travelOn(drawn?.travel, progress) });
  if (!drawn) return <SyncIdlePicture down={joining} />;
  return <TravelPicture travel={drawn.travel} isRunning={isRunning} />;
}

function TravelPicture({ travel, isRunning }: { travel: Travel; isRunning: boolean }) {
  const isStill = useReducedMotion();
  const { isDown, total, done } = travel;
  const { source, goal } = rowsOf(travel);
  const isComplete = done === total;
  const own = Array.from({ length: Math.min(total, MOST_BOOKS) }, (_, index) => index);
  const others = total - own.length;
  // Those that have arrived, the last one that went to the others, and the one under way.
  const copies = own.slice(0, done);
  if (done > MOST_BOOKS) copies.push(done - 1);
  if (!isComplete) copies.push(done);

  return (
    <SyncPictureFrame
      isDown={isDown}
      isComplete={isComplete}
      label={`${done} of ${countOf(total, 'book')} ${isDown ? 'downloaded and unlocked' : 'encrypted and uploaded'}`}
    >
      {own.slice(done).map((index) => (
        <EmptySlot key={index} x={columnOf(travel, index)} y={goal} />
      ))}
      {others > 0 && <SyncCountPill count={Math.max(0, done - MOST_BOOKS)} x={columnOf(travel, MOST_BOOKS)} y={goal} />}
      {own.map((index) => (
        <SyncBookPicture
          key={index}
          index={index}
          x={columnOf(travel, index)}
          y={source}
          lock={isDown ? 'closed' : undefined}
        />
      ))}
      {others > 0 && <SyncCountPill count={others} x={columnOf(travel, MOST_BOOKS)} y={source} />}
      {isRunning && !isStill && !isComplete && (
        <g transform={`translate(${columnOf(travel, done)} 92)`}>
          {[0, 1, 2, 3].map((square) => (
            <rect
              key={square}
              className={isDown ? 'square down' : 'square up'}
              x="-1.5"
              y="-1.5"
              width="3"
              height="3"
              style={{ animationDelay: `${-0.35 * square}s` }}
            />
          ))}
        </g>
      )}
      {copies.map((index) => (
        <g
          key={index}
          className="copy"
          style={{ transform: `translate(${columnOf(travel, index)}px, ${heightOf(travel, index, isStill)}px)` }}
        >
          <Copy travel={travel} index={index} />
        </g>
      ))}
    </SyncPictureFrame>
  );
}

/** A book on its way, or after it. */
function Copy({ travel: { isDown, done, doneAtFirst, share }, index }: { travel: Travel; index: number }) {
  const isUnderWay = index === done;
  const lands = !isUnderWay && index >= doneAtFirst && index < MOST_BOOKS;
  const state = isUnderWay ? 'under-way' : index >= MOST_BOOKS ? 'joins-others' : lands ? 'lands' : '';
  const lock: LockState = !isDown ? 'closed' : !isUnderWay ? 'gone' : share >= OPENS_AT ? 'open' : 'closed';
  return (
    <>
      <g className={`${state} ${isDown ? 'down' : 'up'}`}>
        <SyncBookPicture index={index} lock={lock} />
        {isUnderWay && !isDown && <circle className="ring" cx="7" cy="25" r="9" />}
      </g>
      {lands && <circle className="flash" cy="15" r="20" />}
    </>
  );
}
