import { DARK, LIGHT, THEMES } from './builtIn.ts';
import { contrast, luminance, mix, readable } from './colours.ts';

export { THEMES };

/** One colour scheme. Every colour of the window is one of these, or worked out from them by `themeVars`. */
export interface Theme {
  id: string;
  label: string;
  dark: boolean;
  /** Behind the panels; also the window's ground before the page paints. */
  bg: string;
  panel: string;
  subtle: string;
  hover: string;
  border: string;
  borderStrong: string;
  text: string;
  textSoft: string;
  muted: string;
  /** For placeholders and disabled things only: too pale to read. */
  faint: string;
  accent: string;
  accentHover: string;
  accentSoft: string;
  tabBg: string;
  tabText: string;
  tabMatter: string;
  tabMatterText: string;
  ok: string;
  warn: string;
  danger: string;
  okSoft: string;
  warnSoft: string;
  dangerSoft: string;
}

/** The four colours that the writer picks for a scheme of their own. */
export type CustomColors = Pick<Theme, 'bg' | 'panel' | 'text' | 'accent'>;

export const CUSTOM_DEFAULT: CustomColors = { bg: '#f3f4f6', panel: '#ffffff', text: '#1d2939', accent: '#2d6cdf' };

/** The scheme for an id as the settings carry it; an unknown id gives the default scheme. */
export function themeFor(id?: string, custom?: Partial<CustomColors>): Theme {
  if (id === 'custom') return customTheme(custom);
  return THEMES.find((theme) => theme.id === id) ?? THEMES[0]!;
}

/**
 * A full scheme worked out from the writer's four colours. They are changed one by one, so each scheme on the way must be
 * readable, too: text gives way where it would vanish.
 */
export function customTheme(colors: Partial<CustomColors> = {}): Theme {
  const { bg, panel, accent, text: wanted } = { ...CUSTOM_DEFAULT, ...colors };
  const text = contrast(wanted, panel) < VANISHING ? inkOn(panel, wanted) : wanted;
  const base = luminance(text) > luminance(panel) ? DARK : LIGHT;
  const hasOneInk = isLegible(text, bg);
  const onBg = hasOneInk ? text : inkOn(bg, text);
  const tabBg = mix(bg, onBg, base.dark ? 0.1 : 0.07);
  const tabMatter = mix(bg, accent, base.dark ? 0.22 : 0.2);
  return {
    ...base,
    id: 'custom',
    label: 'Custom',
    bg,
    panel,
    text,
    accent,
    subtle: hasOneInk ? mix(panel, bg, 0.5) : mix(panel, text, 0.03),
    hover: mix(panel, text, 0.06),
    border: mix(panel, text, 0.12),
    borderStrong: mix(panel, text, 0.24),
    textSoft: mix(text, panel, 0.15),
    muted: mix(text, panel, 0.45),
    faint: mix(text, panel, 0.6),
    accentHover: mix(accent, base.dark ? '#ffffff' : '#000000', 0.18),
    accentSoft: mix(panel, accent, base.dark ? 0.2 : 0.12),
    tabBg,
    tabText: readable(hasOneInk ? mix(text, panel, 0.15) : onBg, [tabBg], strongestOn(tabBg)),
    tabMatter,
    tabMatterText: readable(onBg, [tabMatter], strongestOn(tabMatter)),
  };
}

/** Text below this contrast cannot be made out at all: nobody has chosen that. */
const VANISHING = 3;
const LEGIBLE = 4.5;
const isLegible = (ink: string, ground: string): boolean => contrast(ink, ground) >= LEGIBLE;

/** White or black, whichever stands out more on a ground. */
const strongestOn = (ground: string): string =>
  contrast('#ffffff', ground) > contrast('#000000', ground) ? '#ffffff' : '#000000';

/** The text for a ground on which the wanted one cannot be read: so strong that quieter words can be told from it. */
const inkOn = (ground: string, wanted: string): string => readable(wanted, [ground], strongestOn(ground), 10);

/** The style variables that a scheme gives the window. Whatever is used for text is made readable on the scheme's own grounds. */
export function themeVars(theme: Theme): Record<`--${string}`, string> {
  const deeper = theme.dark ? '#ffffff' : '#000000'; // on the same side of the grounds as the text itself
  const onAccent = luminance(theme.accent) > 0.35 ? '#10131a' : '#ffffff';
  const away = onAccent === '#ffffff' ? '#000000' : '#ffffff';
  const bg = isLegible(theme.text, theme.bg) ? [theme.bg] : []; // or it has inks of its own
  const grounds = [...bg, theme.panel, theme.subtle, theme.hover, theme.accentSoft];
  const status = (colour: string, soft: string) => readable(colour, [...bg, theme.panel, theme.subtle, soft], deeper);
  const accent = readable(theme.accent, [onAccent], away);
  const danger = status(theme.danger, theme.dangerSoft);
  return {
    '--bg': theme.bg,
    '--panel': theme.panel,
    '--sidebar': theme.subtle,
    '--subtle': theme.subtle,
    '--hover': theme.hover,
    '--border': theme.border,
    '--border-strong': theme.borderStrong,
    '--text': theme.text,
    '--text-soft': theme.textSoft,
    '--muted': readable(theme.muted, grounds, deeper),
    '--faint': theme.faint,
    '--page-text': theme.text,
    '--accent': accent,
    '--accent-hover': readable(theme.accentHover, [onAccent], away),
    '--accent-soft': theme.accentSoft,
    '--accent-text': readable(accent, grounds, deeper),
    '--on-accent': onAccent,
    '--on-accent-wash': onAccent === '#10131a' ? 'rgba(255, 255, 255, .25)' : 'rgba(0, 0, 0, .2)',
    '--tab-bg': theme.tabBg,
    '--tab-text': theme.tabText,
    '--tab-matter': theme.tabMatter,
    '--tab-matter-text': theme.tabMatterText,
    '--ok': status(theme.ok, theme.okSoft),
    '--ok-soft': theme.okSoft,
    '--warn': status(theme.warn, theme.warnSoft),
    '--warn-soft': theme.warnSoft,
    '--danger': danger,
    '--danger-soft': theme.dangerSoft,
    '--on-danger': luminance(danger) > 0.3 ? '#10131a' : '#ffffff',
  };
}

const GROUNDS = new Set(['--bg', '--panel', '--sidebar', '--subtle', '--page-text']);

/**
 * The inks and lines of what lies on the window's background itself, for a scheme whose text cannot be read there; undefined
 * for all others.
 */
export function backgroundVars({ bg, text, accent }: Theme): Record<string, string> | undefined {
  if (isLegible(text, bg)) return undefined;
  const vars = themeVars(customTheme({ bg, panel: bg, text: inkOn(bg, text), accent }));
  return Object.fromEntries(Object.entries(vars).filter(([name]) => !GROUNDS.has(name)));
}
