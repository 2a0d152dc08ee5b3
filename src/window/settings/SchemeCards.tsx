import type { CSSProperties, ReactNode } from 'react';
import { CUSTOM_DEFAULT, type CustomColors, customTheme, THEMES, type Theme } from '../../shared/themes/index.ts';
import { Field } from '../kit/Field.tsx';
import { Icon } from '../kit/Icon.tsx';
import { useSettingsCopy } from './settingsContext.ts';

const OWN_COLORS = [
  ['bg', 'Background'],
  ['panel', 'Page and panels'],
  ['text', 'Text'],
  ['accent', 'Accent'],
] as const;

/** The colour schemes to choose from, each as the book screen in small, and the writer's own. */
export function SchemeCards() {
  const { copy, settings } = useSettingsCopy();
  const own: CustomColors = { ...CUSTOM_DEFAULT, ...settings.customColors };
  const card = (theme: Theme, label: ReactNode, onPick: () => void) => (
    <button
      key={theme.id}
      type="button"
      className="scheme"
      aria-pressed={settings.colorScheme === theme.id}
      onClick={onPick}
    >
      <i style={{ '--bg': theme.bg, '--panel': theme.panel, '--accent': theme.accent } as CSSProperties} />
      {label}
    </button>
  );
  return (
    <>
      <div className="schemes">
        {THEMES.map((theme) =>
          card(theme, theme.dark ? `${theme.label} · dark` : theme.label, () => copy.set({ colorScheme: theme.id })),
        )}
        {card(
          customTheme(own),
          <>
            <Icon name="palette" size={14} />
            Custom
          </>,
          () => copy.set({ colorScheme: 'custom', customColors: own }),
        )}
      </div>
      {settings.colorScheme === 'custom' && (
        <>
          <div className="row own-scheme">
            {OWN_COLORS.map(([name, label]) => (
              <Field key={name} label={label}>
                <input
                  className="input"
                  type="color"
                  value={own[name]}
                  onChange={({ target }) => copy.set({ customColors: { ...own, [name]: target.value } })}
                />
              </Field>
            ))}
            <button type="button" className="link" onClick={() => copy.set({ customColors: CUSTOM_DEFAULT })}>
              Reset
            </button>
          </div>
          <p className="caption">
            Borders, muted text and the chapter tabs are worked out from these four colors. A dark page color gives a
            dark scheme.
          </p>
        </>
      )}
    </>
  );
}
