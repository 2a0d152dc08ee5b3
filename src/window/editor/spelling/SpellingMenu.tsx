import { useEffect, useEffectEvent, useState } from 'react';
import { Menu, type MenuItems } from '../../kit/Menu.tsx';
import type { OpenedSpellingMenu } from './spellingTool.ts';

interface SpellingMenuProps extends Pick<OpenedSpellingMenu, 'x' | 'y' | 'word' | 'suggestions' | 'isByKey'> {
  onPick: (suggestion: string) => void;
  onIgnore: () => void;
  onIgnoreAll: () => void;
  onAdd: () => void;
  onClose: () => void;
}

/** What can be done with an underlined word. Suggestions that come late stand below all else, so that nothing moves away. */
export function SpellingMenu({ x, y, word, suggestions, isByKey, onPick, ...actions }: SpellingMenuProps) {
  const close = useEffectEvent(actions.onClose);
  useEffect(() => {
    const ending = new AbortController();
    const options = { signal: ending.signal, passive: true };
    window.addEventListener('wheel', ({ target }) => (target as Element).closest('.menu') || close(), options);
    window.addEventListener('blur', () => close(), options);
    return () => ending.abort();
  }, []);

  const [isLate] = useState(!suggestions);
  const replacements: MenuItems = suggestions?.length
    ? suggestions.map((suggestion) => ({
        label: <span className="book-title">{suggestion}</span>,
        onClick: () => onPick(suggestion),
      }))
    : [{ label: suggestions ? 'No suggestions' : 'Looking for suggestions…', disabled: true, onClick() {} }];
  const others: MenuItems = [
    { label: 'Ignore', onClick: actions.onIgnore },
    { label: 'Ignore all', onClick: actions.onIgnoreAll },
    { label: 'Add to dictionary', onClick: actions.onAdd },
  ];
  const separator = { separator: true } as const;
  return (
    <Menu
      items={isLate ? [...others, separator, ...replacements] : [...replacements, separator, ...others]}
      anchor={{ left: x, right: x, top: y, bottom: y }}
      label={`Spelling of “${word}”`}
      focusFirst={isByKey}
      onClose={actions.onClose}
    />
  );
}
