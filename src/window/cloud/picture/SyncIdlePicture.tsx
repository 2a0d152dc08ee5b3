import './picture.css';
import { CLOUD_ROW, columnAt, SHELF_ROW } from './places.ts';
import { SyncBookPicture, SyncPictureFrame } from './shapes.tsx';

/** Before anything is known of the books: one after another makes its way. */
export function SyncIdlePicture({ down }: { down: boolean }) {
  const row = down ? CLOUD_ROW : SHELF_ROW;
  return (
    <SyncPictureFrame isDown={down} label={`Getting ready to ${down ? 'download' : 'encrypt and upload'} your books`}>
      {[0, 1, 2].map((index) => (
        <SyncBookPicture key={index} index={index} x={columnAt(index, 3)} y={row} lock={down ? 'closed' : undefined} />
      ))}
      <g transform={`translate(${columnAt(1, 3)} ${row})`}>
        <g className={down ? 'looping down' : 'looping up'}>
          <SyncBookPicture index={3} lock="closed" />
          {!down && <circle className="ring" cx="7" cy="25" r="9" />}
        </g>
      </g>
    </SyncPictureFrame>
  );
}
