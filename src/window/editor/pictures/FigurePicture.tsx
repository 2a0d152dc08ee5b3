import { type CSSProperties, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { figureBox } from '../../../shared/book/images/index.ts';
import type { Figure } from '../../../shared/book/types.ts';
import { Icon } from '../../kit/Icon.tsx';

/** In pixels. */
export interface PictureSize {
  width: number;
  height: number;
}

/** Pictures are asked for in few widths, in pixels of the screen: each is a copy that has to be made. */
const WIDTHS = [320, 480, 720, 1080, 1620, 2430, 3645];

interface FigurePictureProps {
  figure: Figure;
  /** Where the page gets a copy of the picture that is sharp when it is shown that wide, in pixels of the screen. */
  addressOf: (width: number) => string;
  /** Known once the picture has loaded. */
  natural: PictureSize | undefined;
  isMissing: boolean;
  onLoad: (natural: PictureSize) => void;
  onMissing: () => void;
}

/** The picture itself, turned and mirrored inside the box that it takes on the page. */
export function FigurePicture({ figure, addressOf, natural, isMissing, onLoad, onMissing }: FigurePictureProps) {
  const frameBox = useRef<HTMLDivElement>(null);
  const [room, setRoom] = useState(0);
  useEffect(() => {
    if (isMissing) return;
    const observer = new ResizeObserver(([entry]) => {
      const { inlineSize } = entry!.devicePixelContentBoxSize[0]!;
      setRoom((widest) => Math.max(widest, inlineSize)); // what is there will do for a smaller one
    });
    observer.observe(frameBox.current!, { box: 'device-pixel-content-box' });
    return () => observer.disconnect();
  }, [isMissing]);
  if (isMissing)
    return (
      <div className="figure-missing">
        <Icon name="image" size={24} strokeWidth={1.5} />
        <span>Picture not found: {figure.src}</span>
      </div>
    );
  const { frame, picture, share } = placeIn(figure, natural);
  const width = WIDTHS.find((width) => width >= room * share) ?? WIDTHS.at(-1)!;
  return (
    <div ref={frameBox} className="figure-frame" style={frame}>
      {room > 0 && (
        <img
          src={addressOf(width)}
          alt={figure.caption || 'Picture'}
          style={picture}
          onLoad={({ currentTarget }) =>
            onLoad({ width: currentTarget.naturalWidth, height: currentTarget.naturalHeight })
          }
          onError={onMissing}
        />
      )}
    </div>
  );
}

/** How the picture lies in its frame, and the share of the frame's width that it has before it is turned. */
function placeIn({ rotate, flipH, flipV }: Figure, natural: PictureSize | undefined) {
  const mirror = `scale(${flipH ? -1 : 1}, ${flipV ? -1 : 1})`;
  if (!natural) return { frame: {}, picture: { width: '100%', transform: mirror }, share: 1 };
  const { w, boxW, boxH } = figureBox(100, natural.width, natural.height, rotate);
  return {
    frame: { aspectRatio: `${boxW} / ${boxH}` },
    picture: {
      position: 'absolute',
      left: '50%',
      top: '50%',
      width: `${w}%`,
      transform: `translate(-50%, -50%) ${mirror} rotate(${rotate}deg)`, // turned first, then mirrored as it is seen
    },
    share: w / 100,
  } satisfies Record<string, CSSProperties | number>;
}

interface TurnedCaptionProps {
  /** 1 reads downwards, -1 upwards. */
  turn: 1 | -1;
  caption: string;
  onPress: () => void;
  /** The picture beside it. */
  children: ReactNode;
}

/** A picture with its caption beside it, turned as in print: as tall as the picture, as wide as its lines need. */
export function TurnedCaption({ turn, caption, onPress, children }: TurnedCaptionProps) {
  const picture = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState(0);
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => setHeight(entry!.contentRect.height));
    observer.observe(picture.current!);
    return () => observer.disconnect();
  }, []);
  return (
    <div className={`figure-turned ${turn === 1 ? 'down' : 'up'}`}>
      <button
        type="button"
        className="figure-caption"
        style={{ height }}
        title="Click to edit the caption upright"
        onClick={onPress}
      >
        {caption}
      </button>
      <div ref={picture}>{children}</div>
    </div>
  );
}
