import './references.css';
import {
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { citationToMd } from '../../../shared/book/citations.ts';
import { mdToHtml } from '../../../shared/book/markdown/index.ts';
import { useEscape } from '../../kit/escape.ts';
import { citationAt, citationsOfNote, type ShownCitation } from './chapterFormatting.ts';
import { Formatted } from './Formatted.tsx';
import { deleteReference } from './referenceEdits.ts';
import type { MarkerBox, OpenReferences, ShownReference } from './referencesTool.ts';

interface ReferenceProps {
  references: OpenReferences;
  shown: ShownReference;
}

/** What a marker of the text stands for. */
export const ReferencePopOver = (props: ReferenceProps) =>
  props.shown.node.type.name === 'noteRef' ? <NotePopOver {...props} /> : <CitationPopOver {...props} />;

/** Room that a pop-over may take above or below its marker. */
const HEIGHT = 240;
const WIDTH = 376;

/** Below the marker where there is room, or where there is none above it either. */
function popoverPosition({ left, top, bottom }: MarkerBox) {
  const x = Math.max(8, Math.min(left - 16, innerWidth - WIDTH));
  const isBelow = bottom + HEIGHT < innerHeight || top < HEIGHT;
  return isBelow ? { left: x, top: bottom + 6 } : { left: x, bottom: innerHeight - top + 6 };
}

interface PopOverProps extends ReferenceProps {
  label: string;
  children: ReactNode;
}

function PopOver({ references, shown, label, children }: PopOverProps) {
  const element = usePopoverDismiss(references, shown);
  const remove = () => {
    references.hide();
    deleteReference(references, shown);
  };
  const close = () => {
    references.hide();
    references.goOn();
  };
  return (
    <section ref={element} className="pop ref-pop" role="dialog" aria-label={label} style={popoverPosition(shown.at)}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long text is scrolled by keyboard, too */}
      <div className="body" tabIndex={0}>
        {children}
      </div>
      <div className="foot">
        <button type="button" className="btn quiet small" onClick={() => references.edit(shown)}>
          Edit
        </button>
        <button type="button" className="btn quiet small" onClick={remove}>
          Delete
        </button>
        <span className="gap" />
        <button type="button" className="btn quiet small" onClick={close}>
          Close
        </button>
      </div>
    </section>
  );
}

/**
 * Escape closes it, and a press anywhere else; a press on another marker opens that one's in its place. It does not stay
 * behind when its marker is scrolled away.
 */
function usePopoverDismiss(references: OpenReferences, { pos }: ShownReference) {
  const element = useRef<HTMLElement>(null);
  const close = () => {
    references.hide();
    references.goOn();
  };
  useEscape(true, close);
  const markerTop = useEffectEvent(() => references.chapter.editor.view.coordsAtPos(pos).top);
  const leave = useEffectEvent(close);
  const press = useEffectEvent(({ target }: MouseEvent) => {
    const isOutside = target instanceof Element && !element.current?.contains(target);
    if (isOutside && !target.closest('.note-ref, .cite-ref')) references.hide();
  });
  useLayoutEffect(() => {
    element.current!.querySelector('button')!.focus({ preventScroll: true });
    const listener = (event: MouseEvent) => press(event);
    const top = markerTop();
    const follow = () => markerTop() !== top && leave(); // the scrolling that led here may still be told of
    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    window.addEventListener('mousedown', listener, options);
    window.addEventListener('scroll', follow, options);
    window.addEventListener('resize', follow, options);
    return () => ending.abort();
  }, []);
  return element;
}

/** Formats something of the chapter, again when the book's sources change; undefined until it is there. */
function useFormatted<Result>(
  { references }: ReferenceProps,
  format: (chapter: ToFormat) => Promise<Result>,
  none: Result,
) {
  const { citations } = references.chapter.session;
  const known = useSyncExternalStore(citations.subscribe, citations.getView);
  const [result, setResult] = useState<Result>();
  const begin = useEffectEvent(async (take: (result: Result) => void) => {
    const chapter = references.toFormat();
    if (chapter) take(await format(chapter).catch(() => none));
  });
  useEffect(() => {
    let isWanted = true;
    void begin((result) => isWanted && setResult(() => result));
    return () => {
      isWanted = false;
    };
  }, [known]);
  return result;
}

type ToFormat = NonNullable<ReturnType<OpenReferences['toFormat']>>;

function NotePopOver(props: ReferenceProps) {
  const { references, shown } = props;
  const { marker, node, pos } = shown;
  const cites = useFormatted<readonly (string | null)[]>(props, (chapter) => citationsOfNote(chapter, pos), []);
  const { notes } = references.getView().plan;
  return (
    <PopOver {...props} label={`Note ${marker}`}>
      <h2>
        <b>{marker}</b> Note
      </h2>
      <Formatted html={mdToHtml(node.attrs.text) || '<p>(empty)</p>'} cites={cites} />
      {notes.numbering === 'page' && (
        <p className="caption">
          Numbered by chapter here: only the PDF has pages, and it numbers the notes on each page.
        </p>
      )}
    </PopOver>
  );
}

const NO_SOURCE: ShownCitation = { html: null, entries: [] };

function CitationPopOver(props: ReferenceProps) {
  const { references, shown } = props;
  const { marker, node, pos } = shown;
  const { citations } = references.getView().plan;
  const isNote = citations.group === 'note';
  const cited = useFormatted(props, (chapter) => citationAt(chapter, pos), NO_SOURCE);
  const written = citationToMd(node.attrs.items);
  const text = () => {
    if (!cited)
      return (
        <p className="muted" role="status">
          Formatting…
        </p>
      );
    if (cited.html === null)
      return (
        <p>
          The source of this citation (<code>{written}</code>) is not in the book’s list of sources. Choose Edit to pick
          or make it.
        </p>
      );
    return cited.html ? <Formatted html={cited.html} /> : <code>{written}</code>;
  };
  return (
    <PopOver {...props} label={isNote ? `Citation note ${marker}` : 'Citation'}>
      <h2>
        {isNote ? (
          <>
            <b>{marker}</b> Citation note
          </>
        ) : (
          'Citation'
        )}
      </h2>
      {text()}
      {cited && cited.entries.length > 0 && (
        <>
          <h3 className="caption">In {citations.listTitle}</h3>
          {cited.entries.map((entry) => (
            <Formatted key={entry} html={entry} />
          ))}
        </>
      )}
    </PopOver>
  );
}
