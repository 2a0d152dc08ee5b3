import { useState } from 'react';
import type { EditorCheckId } from '../../../shared/ai/types.ts';
import { useApp } from '../../app/context.ts';
import { useWritingCast } from '../../editor/cast/useWritingCast.ts';
import { useChapter } from '../../editor/chapterContext.ts';
import { AI_PROSE_CHECKS, CORRECTNESS_CHECKS } from '../../editor/marks/findings.ts';
import { Check } from '../../kit/Check.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { Modal } from '../../kit/Modal.tsx';
import { ModelPicker } from '../ModelPicker.tsx';
import { useAi } from '../useAi.ts';
import { useModelChoice } from '../useModelChoice.ts';
import type { ChapterReview } from './reviewTool.ts';

interface AiEditorDialogProps {
  review: ChapterReview;
  /** The checks to begin with, this once. */
  only?: readonly string[] | undefined;
}

const GENERAL = 'A written assessment of pacing, clarity, voice, dialogue and point of view, plus line-level notes.';
const CHARACTERS =
  'Compares the text with the entries of the characters named in it, as known up to this book, and with the series rulings. Their entries are sent too.';

/** What the AI is to look for, in how much of the chapter, and who is asked. */
export function AiEditorDialog({ review, only }: AiEditorDialogProps) {
  const { bundle, openBook } = useApp();
  const { session, editor } = useChapter();
  const { settings, providers, provider, save } = useAi();
  const hasCast = !!useWritingCast(session, false)?.characters.length;
  const hasSelection = !editor.state.selection.empty;
  const [chosen, setChosen] = useState<readonly string[]>(only ?? settings.editorChecks);
  const [scope, setScope] = useState(!only && hasSelection ? settings.editorScope : 'chapter');
  const choice = useModelChoice(providers, provider.id);
  const checks = bundle.editorChecks
    .map(({ id }) => id)
    .filter((id) => chosen.includes(id) && (id !== 'characters' || hasCast));

  const run = () => {
    review.stopAsking();
    if (!only) save({ editorChecks: checks, editorScope: scope });
    const showChapter = (id: string, chapterId: string) => openBook(id, { chapterId });
    void review.runAiEditor({ provider: choice.provider, model: choice.model, checks, scope, showChapter });
  };

  const row = (id: EditorCheckId, hint?: string) => (
    <Check
      key={id}
      className={hint ? `cat-${id} wide` : `cat-${id}`}
      checked={checks.includes(id)}
      onChange={(isOn) => setChosen(isOn ? [...chosen, id] : chosen.filter((other) => other !== id))}
    >
      <i className="dot" />
      {bundle.editorChecks.find((check) => check.id === id)?.label}
      {hint && <small className="caption">{hint}</small>}
    </Check>
  );
  const group = (label: string, ids: readonly EditorCheckId[]) => {
    const others = chosen.filter((id) => !ids.some((own) => own === id));
    const isFull = ids.every((id) => chosen.includes(id));
    return (
      <fieldset aria-label={label}>
        <div className="row">
          <h3 className="label">{label}</h3>
          <button
            type="button"
            className="link small"
            aria-label={`Toggle all: ${label}`}
            onClick={() => setChosen(isFull ? others : [...others, ...ids])}
          >
            toggle all
          </button>
        </div>
        {ids.map((id) => row(id))}
      </fieldset>
    );
  };

  const footer = (
    <>
      <button type="button" className="btn" onClick={review.stopAsking}>
        Cancel
      </button>
      <button type="button" className="btn main" disabled={!checks.length || !choice.provider.ready} onClick={run}>
        <Icon name="pen" />
        Check {scope}
      </button>
    </>
  );
  return (
    <Modal title="AI Editor" width={560} dirty={false} onClose={review.stopAsking} footer={footer}>
      <fieldset className="choice" aria-label="What to review">
        <button type="button" aria-pressed={scope === 'chapter'} onClick={() => setScope('chapter')}>
          Whole chapter
        </button>
        <button
          type="button"
          aria-pressed={scope === 'selection'}
          disabled={!hasSelection}
          title={hasSelection ? undefined : 'Select some text first'}
          onClick={() => setScope('selection')}
        >
          Selected text
        </button>
      </fieldset>
      <div className="checks">
        {row('general', GENERAL)}
        {hasCast && row('characters', CHARACTERS)}
        {group('Correctness', CORRECTNESS_CHECKS)}
        {group('AI-sounding prose', AI_PROSE_CHECKS)}
      </div>
      <div className="form">
        <ModelPicker providers={providers} choice={choice} />
        <p className="caption wide">
          The text is sent to the provider above. Findings are underlined in the chapter and kept with it while you work
          elsewhere; nothing is changed until you apply a suggestion.
        </p>
      </div>
    </Modal>
  );
}
