import { useId } from 'react';
import type { PdfOptions } from '../../../shared/book/types.ts';
import { HOLE, inches, type LastBuild, type MarginFacts, marginFacts } from './margins.ts';

interface MarginDiagramProps {
  o: PdfOptions;
  words?: number;
  chapters?: number;
  lastBuild?: LastBuild | null | undefined;
}

const PAGE_WIDTH = 230;
const LEFT = 26;
const SPINE = LEFT + PAGE_WIDTH;
const TOP = 22;
const LEAST_PITCH = 3.2;

const BINDING_EDGE = {
  ring: 'binding edge (3-hole punched)',
  spiral: 'binding edge (spiral holes)',
  perfect: 'spine / binding',
};
const LEGEND = [
  ['top', 'Top / bottom margins'],
  ['outside', 'Outside margin'],
  ['inside', 'Inside margin'],
  ['gutter', 'Gutter (extra at the spine)'],
  ['running', 'Running head / page number line'],
] as const;

/** A pair of facing pages with all that lies around the text. */
export function MarginDiagram({ o, words = 0, chapters = 1, lastBuild }: MarginDiagramProps) {
  const facts = marginFacts(o, words, chapters, lastBuild);
  const { w, h, top, bottom, outside, inside, gutter, binding, hasRoom, summary } = facts;
  const unit = PAGE_WIDTH / w;
  const height = h * unit;
  const middle = TOP + height / 2;
  const upright = (x: number, length: number) =>
    length > 0 && <text transform={`translate(${x} ${middle}) rotate(-90)`}>{inches(length)}</text>;
  const rightOf = (fromSpine: number) => SPINE + fromSpine * unit + 4;
  return (
    <div>
      <svg className="margins" viewBox={`0 0 512 ${height + 72}`} role="img" aria-label={summary}>
        <Page facts={facts} unit={unit} isRecto={false} running={o.running.position} />
        <Page facts={facts} unit={unit} isRecto running={o.running.position} />
        <text className="around" x={SPINE} y="14">
          {BINDING_EDGE[binding]}
        </text>
        <text className="over-line" x={SPINE + PAGE_WIDTH / 2} y={TOP + (top * unit) / 2 + 4}>
          {`top ${inches(top)}`}
        </text>
        <text className="over-line" x={SPINE + PAGE_WIDTH / 2} y={TOP + height - (bottom * unit) / 2 + 4}>
          {`bottom ${inches(bottom)}`}
        </text>
        {upright(LEFT + (outside * unit) / 2 + 4, outside)}
        {upright(rightOf(w - outside / 2), outside)}
        {upright(rightOf(gutter + inside / 2), inside)}
        {upright(rightOf(gutter / 2), gutter)}
        <text className="around" x={LEFT + PAGE_WIDTH / 2} y={TOP + height + 20}>
          Left-hand page (verso)
        </text>
        <text className="around" x={SPINE + PAGE_WIDTH / 2} y={TOP + height + 20}>
          Right-hand page (recto)
        </text>
      </svg>
      <p className="legend-line">
        {LEGEND.map(([name, label]) => (
          <span key={name}>
            <i className="dot" style={{ '--mark': `var(--margin-${name})` } as object} />
            {label}
          </span>
        ))}
      </p>
      <p className={hasRoom ? 'small' : 'error'}>{summary}</p>
    </div>
  );
}

interface PageProps {
  facts: MarginFacts;
  /** Pixels of the drawing to an inch. */
  unit: number;
  isRecto: boolean;
  running: PdfOptions['running']['position'];
}

function Page({ facts, unit, isRecto, running }: PageProps) {
  const lines = useId();
  const { w, h, top, bottom, outside, inside, gutter, hasRoom, pitch, holes, binding } = facts;
  /** A stretch of the page's width, given from its outer edge, as the drawing has it. */
  const across = (from: number, length: number) => ({
    x: isRecto ? SPINE + (w - from - length) * unit : LEFT + from * unit,
    width: length * unit,
  });
  const whole = { y: TOP, height: h * unit };
  const text = {
    ...across(outside, w - outside - inside - gutter),
    y: TOP + top * unit,
    height: (h - top - bottom) * unit,
  };
  const lineAt = running === 'bottom' ? TOP + (h - 0.45 * bottom) * unit : TOP + 0.55 * top * unit;
  const linePitch = Math.max(LEAST_PITCH, pitch * unit);
  const hole = binding === 'perfect' ? undefined : HOLE[binding];
  return (
    <>
      <rect className="trim" {...across(0, w)} {...whole} />
      <rect className="band" {...across(0, w)} y={TOP} height={top * unit} fill="var(--margin-top)" />
      <rect
        className="band"
        {...across(0, w)}
        y={TOP + (h - bottom) * unit}
        height={bottom * unit}
        fill="var(--margin-top)"
      />
      <rect className="band" {...across(0, outside)} {...whole} fill="var(--margin-outside)" />
      <rect className="band" {...across(w - inside - gutter, inside)} {...whole} fill="var(--margin-inside)" />
      <rect className="band gutter" {...across(w - gutter, gutter)} {...whole} fill="var(--margin-gutter)" />
      {hasRoom && (
        <>
          <pattern id={lines} width="10" height={linePitch} y={text.y + 4} patternUnits="userSpaceOnUse">
            <path d="M0 1h10" stroke="var(--ink-lines)" strokeWidth="1.2" opacity=".6" />
          </pattern>
          <rect {...text} fill={`url(#${lines})`} stroke="var(--ink-lines)" strokeDasharray="3 3" />
          {running !== 'none' && (
            <path
              d={`M${text.x} ${lineAt}h${text.width}`}
              stroke="var(--margin-running)"
              strokeWidth="1.5"
              strokeDasharray="4 3"
            />
          )}
        </>
      )}
      {hole &&
        holes.map((y) => (
          <circle
            key={y}
            className="hole"
            cx={isRecto ? SPINE + hole.x * unit : SPINE - hole.x * unit}
            cy={TOP + y * unit}
            r={hole.r * unit}
          />
        ))}
    </>
  );
}
