import { type KeyboardEvent as ReactKeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useEscape } from './escape.ts';
import { Menu } from './Menu.tsx';
import { isTyped, keyName, mnemonic } from './menuKeys.ts';
import { isWriting } from './writing.ts';

interface MenuBarItem {
  id: string;
  label: string;
  /** As the writer reads it: "Ctrl+Shift+E". */
  key?: string;
  /** The key works without the menu, which only shows it. */
  isOwnKey?: boolean;
}

interface MenuBarMenu {
  /** Its letter after the "&" opens it together with Alt. */
  label: string;
  items: (MenuBarItem | 'separator')[];
}

interface MenuBarProps {
  menus: MenuBarMenu[];
  isEnabled: (id: string) => boolean;
  onChoose: (id: string) => void;
}

/**
 * The program's menu bar. Alt or F10 shows it and takes it away again; the keys of its items always work. The focus goes
 * back to where it was before an item is carried out, so that editing commands reach the text.
 */
export function MenuBar({ menus, isEnabled, onChoose }: MenuBarProps) {
  const [bar, setBar] = useState<HTMLDivElement | null>(null);
  const origin = useRef<HTMLElement | null>(null);
  /** The title that the keyboard is on; nothing while the bar is hidden. */
  const [at, setAt] = useState<number>();
  const [open, setOpen] = useState(false);
  const pressedOpen = useRef(false); // the press closes the menu, and the click that follows must not open it again
  const isShown = at !== undefined;

  const show = (title: number, opened: boolean) => {
    if (!isShown) origin.current = document.activeElement as HTMLElement | null;
    setAt(title);
    setOpen(opened);
  };
  const leave = () => {
    setAt(undefined);
    setOpen(false);
    origin.current?.focus({ preventScroll: true });
  };
  const choose = (id: string) => {
    if (isShown) leave();
    if (isEnabled(id)) onChoose(id);
  };

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const pressed = keyName(event);
    const title = menus.findIndex(({ label }) => pressed === `Alt+${mnemonic(label)[1]}`);
    const item = menus
      .flatMap(({ items }) => items)
      .find((entry) => entry !== 'separator' && entry.key === pressed && !entry.isOwnKey) as MenuBarItem | undefined;
    if (title < 0 && !item) return;
    event.preventDefault();
    if (item) choose(item.id);
    else show(title, true);
  });
  const toggle = useEffectEvent(() => (isShown ? leave() : show(0, false)));
  const hide = useEffectEvent(({ target }: Event) => {
    const isWithin = target instanceof Element && target.closest('.menubar, .menu');
    if (isShown && !isWithin) leave();
  });
  useEffect(() => listen({ onKey, toggle, hide }), []);
  useEscape(isShown && !open, leave);

  const title = (index: number) => bar?.querySelectorAll('button')[index];
  useEffect(() => {
    if (at !== undefined && !open) title(at)?.focus({ preventScroll: true });
  });

  const steer = (event: ReactKeyboardEvent) => {
    // Alt alone is soon pressed by mistake: whoever writes on does so in the text.
    if (!open && event.key.length === 1 && isWriting(origin.current)) return leave();
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (step) setAt((at! + step + menus.length) % menus.length);
    else if (!open && ['ArrowDown', 'ArrowUp', 'Enter', ' '].includes(event.key)) setOpen(true);
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  if (!isShown) return null;
  return (
    <div ref={setBar} className="menubar" role="menubar" tabIndex={-1} onKeyDown={steer}>
      {menus.map(({ label }, index) => {
        const [before, letter, after] = mnemonic(label);
        return (
          <button
            key={label}
            type="button"
            role="menuitem"
            tabIndex={index === at ? 0 : -1}
            aria-haspopup="menu"
            aria-expanded={open && index === at}
            onPointerDown={() => {
              pressedOpen.current = open && index === at;
            }}
            onMouseDown={(event) => event.preventDefault()} // the text keeps its selection
            onClick={() => (pressedOpen.current ? leave() : show(index, true))}
            onMouseEnter={() => open && setAt(index)}
          >
            {before}
            <u>{letter}</u>
            {after}
          </button>
        );
      })}
      {open && title(at) && (
        <Menu
          key={at}
          label={menus[at]!.label.replace('&', '')}
          anchor={title(at)!.getBoundingClientRect()}
          align="left"
          focusFirst
          returnFocus={title(at)!}
          onClose={() => setOpen(false)}
          items={menus[at]!.items.map((entry) =>
            entry === 'separator'
              ? { separator: true }
              : {
                  label: entry.label,
                  hint: entry.key,
                  disabled: !isEnabled(entry.id),
                  onClick: () => choose(entry.id),
                },
          )}
        />
      )}
    </div>
  );
}

interface Listeners {
  onKey(event: KeyboardEvent): void;
  toggle(): void;
  hide(event: Event): void;
}

/** The keys count anywhere in the window. Alt counts when it is let go without anything else in between. */
function listen({ onKey, toggle, hide }: Listeners): () => void {
  let isAltAlone = false;
  const ending = new AbortController();
  const { signal } = ending;
  const keyDown = (event: KeyboardEvent) => {
    isAltAlone = event.key === 'Alt' && !event.ctrlKey && !event.shiftKey;
    if (isTyped(event)) return;
    if (keyName(event) === 'F10') toggle();
    else if (!isAltAlone && !event.defaultPrevented && !event.isComposing) onKey(event);
  };
  const keyUp = (event: KeyboardEvent) => {
    if (event.key !== 'Alt' || !isAltAlone) return;
    event.preventDefault();
    toggle();
  };
  const pressed = (event: Event) => {
    isAltAlone = false;
    hide(event);
  };
  addEventListener('keydown', keyDown, { signal });
  addEventListener('keyup', keyUp, { signal });
  addEventListener('mousedown', pressed, { signal });
  addEventListener('blur', pressed, { signal });
  return () => ending.abort();
}
