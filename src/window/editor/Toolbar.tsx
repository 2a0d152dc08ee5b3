import type { Editor } from '@tiptap/core';
import { redoDepth, undoDepth } from '@tiptap/pm/history';
import { type ChangeEvent, type ComponentType, type ReactNode, useCallback, useRef, useSyncExternalStore } from 'react';
import { Icon } from '../kit/Icon.tsx';
import { whenIdle } from '../kit/whenIdle.ts';
import { useChapter } from './chapterContext.ts';
import { Hosted } from './Hosted.tsx';
import { hostedParts } from './hostedParts.ts';
import { isQuoted } from './text/quotes.ts';

const { textTools, searchTools, barSwitches } = hostedParts;

interface Tool {
  label: string;
  /** The tooltip, when it says more than the label. */
  title?: string;
  face: ReactNode;
  run: (editor: Editor) => unknown;
  /** Whether the cursor stands in what the tool makes. */
  isActive?: (editor: Editor) => boolean;
  isEnabled?: (editor: Editor) => boolean;
}

const HISTORY: Tool[] = [
  {
    label: 'Undo',
    title: 'Undo (Ctrl+Z)',
    face: <Icon name="undo" />,
    run: (editor) => editor.chain().focus().undo().run(),
    isEnabled: ({ state }) => undoDepth(state) > 0,
  },
  {
    label: 'Redo',
    title: 'Redo (Ctrl+Y)',
    face: <Icon name="redo" />,
    run: (editor) => editor.chain().focus().redo().run(),
    isEnabled: ({ state }) => redoDepth(state) > 0,
  },
];

const LETTERS: Tool[] = [
  {
    label: 'Bold',
    title: 'Bold (Ctrl+B)',
    face: <b>B</b>,
    run: (editor) => editor.chain().focus().toggleBold().run(),
    isActive: (editor) => editor.isActive('bold'),
  },
  {
    label: 'Italic',
    title: 'Italic (Ctrl+I)',
    face: <i>I</i>,
    run: (editor) => editor.chain().focus().toggleItalic().run(),
    isActive: (editor) => editor.isActive('italic'),
  },
  {
    label: 'Strikethrough',
    title: 'Strikethrough (Ctrl+Shift+S)',
    face: <s>S</s>,
    run: (editor) => editor.chain().focus().toggleStrike().run(),
    isActive: (editor) => editor.isActive('strike'),
  },
];

const BLOCKS: Tool[] = [
  {
    label: 'Subheading',
    face: <Icon name="heading" />,
    run: (editor) => editor.chain().focus().toggleHeading({ level: 2 }).run(),
    isActive: (editor) => editor.isActive('heading', { level: 2 }),
  },
  {
    label: 'Block quote',
    face: <Icon name="quote" />,
    run: (editor) => editor.chain().focus().toggleBlockquote().run(),
    isActive: ({ state }) => isQuoted(state.doc, state.selection),
  },
  {
    label: 'Insert scene break',
    title: 'Insert scene break (* * *)',
    face: '⁂',
    run: (editor) => editor.chain().focus().insertSceneBreak().run(),
  },
  {
    label: 'Insert page break',
    title: 'Insert page break (Ctrl+Enter)',
    face: <Icon name="pageBreak" />,
    run: (editor) => editor.chain().focus().insertPageBreak().run(),
  },
];

const TOOLS = [...HISTORY, ...LETTERS, ...BLOCKS];
const OFF = '-';
const ACTIVE = '+';

/** How the buttons stand, one character each: a text that changes only when one of them does. */
const statesOf = (editor: Editor): string =>
  TOOLS.map(({ isActive, isEnabled }) =>
    isEnabled?.(editor) === false ? OFF : isActive?.(editor) ? ACTIVE : ' ',
  ).join('');

export function Toolbar() {
  const { editor } = useChapter();
  const subscribe = useCallback(
    (listener: () => void) => {
      const follow = whenIdle(() => {
        if (!editor.isDestroyed) listener();
      });
      editor.on('transaction', follow);
      return () => void editor.off('transaction', follow);
    },
    [editor],
  );
  const states = useSyncExternalStore(subscribe, () => statesOf(editor));

  const button = (tool: Tool) => {
    const { label, title = label, face, run, isActive } = tool;
    const state = states[TOOLS.indexOf(tool)];
    return (
      <button
        key={label}
        type="button"
        className="icon-btn small"
        title={title}
        aria-label={label}
        aria-pressed={isActive && state === ACTIVE}
        disabled={state === OFF}
        onClick={() => run(editor)}
      >
        {face}
      </button>
    );
  };

  return (
    <div className="tools" role="toolbar" aria-label="Text">
      <div>{HISTORY.map(button)}</div>
      <div className="letters">{LETTERS.map(button)}</div>
      <div>
        {BLOCKS.map(button)}
        <PictureButton />
      </div>
      <ToolGroup parts={textTools} />
      <ToolGroup parts={searchTools} />
      <span className="gap" />
      <ToolGroup parts={barSwitches} />
    </div>
  );
}

const ToolGroup = ({ parts }: { parts: readonly ComponentType[] }) =>
  parts.length > 0 && (
    <div>
      <Hosted parts={parts} props={{}} />
    </div>
  );

function PictureButton() {
  const { addPictures } = useChapter();
  const chooser = useRef<HTMLInputElement>(null);
  const take = ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    void addPictures([...(currentTarget.files ?? [])]);
    currentTarget.value = ''; // so that the same file can be chosen again
  };
  return (
    <>
      <button
        type="button"
        className="icon-btn small"
        title="Insert picture (or paste / drop an image)"
        aria-label="Insert picture"
        onClick={() => chooser.current?.click()}
      >
        <Icon name="image" />
      </button>
      <input ref={chooser} type="file" accept="image/*" multiple hidden onChange={take} />
    </>
  );
}
