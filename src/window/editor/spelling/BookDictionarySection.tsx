import { useState } from 'react';
import type { SpellingChange } from '../../../shared/book/spelling/index.ts';
import type { SpellingData } from '../../../shared/book/types.ts';
import { countOf } from '../../app/format.ts';
import { Icon } from '../../kit/Icon.tsx';
import { onSingle } from '../../kit/onSingle.ts';

interface BookDictionarySectionProps {
  data: SpellingData;
  update: (change: SpellingChange) => void;
}

/** What the writer decided about words of this book, with the way back from each decision. */
export function BookDictionarySection({ data, update }: BookDictionarySectionProps) {
  const [isOpen, setIsOpen] = useState(false);
  const { dictionary, ignoredWords, ignored } = data;
  const words = `${countOf(dictionary.length, 'word')} · ignored: ${countOf(ignoredWords.length, 'word')}`;
  return (
    <>
      <button type="button" className="fold" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <Icon name="chevronRight" size={13} />
        <span>
          Book dictionary: {words}, {countOf(ignored.length, 'place')}
        </span>
      </button>
      {isOpen && (
        <section className="dictionary" aria-label="Book dictionary">
          <h3 className="label">Added to the dictionary</h3>
          <Words words={dictionary} onRemove={(word) => update({ remove: { list: 'dictionary', word } })} />
          <h3 className="label">Ignored everywhere</h3>
          <Words words={ignoredWords} onRemove={(word) => update({ remove: { list: 'ignoredWords', word } })} />
          {ignored.length > 0 && (
            <button type="button" className="link" onClick={() => update({ clearPlaces: true })}>
              Forget {countOf(ignored.length, 'ignored place')}
            </button>
          )}
          <p className="caption">These belong to this book, and sync with it when cloud sync is on.</p>
        </section>
      )}
    </>
  );
}

function Words({ words, onRemove }: { words: readonly string[]; onRemove: (word: string) => void }) {
  if (!words.length) return <p className="muted">None yet.</p>;
  return (
    <ul>
      {words.map((word) => (
        <li key={word}>
          {word}
          <button
            type="button"
            title={`Remove “${word}”`}
            aria-label={`Remove “${word}”`}
            onClick={onSingle(() => onRemove(word))}
          >
            <Icon name="x" size={14} />
          </button>
        </li>
      ))}
    </ul>
  );
}
