import { EPUB_SCENE_BREAKS } from '../../shared/book/epubOptions.ts';
import type { EpubOptions } from '../../shared/book/types.ts';

/** Opening paragraphs: the words that small capitals take, and the rest. */
const PARAGRAPHS = [
  ['The storm came', ' in over the ridge before dawn, and the harbour bells rang until every lamp in Haven was lit.'],
  ['By noon the', ' boats were back.'],
] as const;

/** How a chapter of the e-book begins, and what stands between two scenes. */
export function EpubSample({ opening, sceneBreak }: Pick<EpubOptions, 'opening' | 'sceneBreak'>) {
  const [first, second] = PARAGRAPHS.map(([start, rest]) => (
    <Opening key={start} opening={opening} start={start} rest={rest} />
  ));
  const mark = EPUB_SCENE_BREAKS.find(({ id }) => id === sceneBreak)?.text;
  return (
    <div className="ebook-sample" aria-hidden="true">
      {first}
      {sceneBreak === 'rule' ? <hr /> : <p className="break">{mark ?? '\u00a0'}</p>}
      {second}
    </div>
  );
}

function Opening({ opening, start, rest }: { opening: EpubOptions['opening']; start: string; rest: string }) {
  const hasDropCap = opening.startsWith('dropcap');
  const words = hasDropCap ? start.slice(1) : start;
  return (
    <p>
      {hasDropCap && <b>{start[0]}</b>}
      {opening.endsWith('smallcaps') ? <span>{words}</span> : words}
      {rest}
    </p>
  );
}
