import type { AiImportPlan, SheetImportPlan } from '../../../shared/characters/answers.ts';
import { countOf } from '../../app/format.ts';
import { Check } from '../../kit/Check.tsx';
import { withItem } from '../counts.ts';

interface NotesChoiceProps {
  notes: (AiImportPlan | SheetImportPlan)['notes'];
  /** The ids of the pages that get their text. */
  chosen: readonly string[];
  onChoose: (chosen: string[]) => void;
}

/** Which notes pages get the text that came in for them. */
export function NotesChoice({ notes, chosen, onChoose }: NotesChoiceProps) {
  if (!notes.length) return null;
  return (
    <div className="stack">
      {notes.map(({ id, label, words, ...note }) => (
        <Check key={id} checked={chosen.includes(id)} onChange={(isOn) => onChoose(withItem(chosen, id, isOn))}>
          Add {countOf(words, 'word')} to the {label} page
          {'exists' in note && note.exists && <i> already there</i>}
        </Check>
      ))}
    </div>
  );
}
