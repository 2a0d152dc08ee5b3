import { aiAllowed } from '../../shared/offline.ts';
import type { WindowSettings } from '../../shared/settings/types.ts';
import { type CustomColors, type Theme, themeFor, themeVars } from '../../shared/themes/index.ts';
import { backgroundInks } from './backgroundInks.ts';

const inks = new CSSStyleSheet();
document.adoptedStyleSheets.push(inks);

/** Puts a colour scheme in force in the whole window. */
export function applyColorScheme(id: string, custom?: Partial<CustomColors>): Theme {
  const { style, dataset } = document.documentElement;
  const theme = themeFor(id, custom);
  for (const [name, value] of Object.entries(themeVars(theme))) style.setProperty(name, value);
  dataset.dark = String(theme.dark);
  dataset.scheme = theme.id;
  inks.replaceSync(backgroundInks(theme));
  return theme;
}

/** Puts the look settings on the document, where the stylesheets read them. */
export function applyLook(settings: WindowSettings): void {
  const { style, dataset } = document.documentElement;
  style.setProperty('--editor-font-size', `${settings.editorFontSize}px`);
  style.setProperty('--editor-width', `${settings.editorWidth}px`);
  dataset.paragraphs = settings.paragraphStyle;
  applyColorScheme(settings.colorScheme, settings.customColors);
  dataset.indentFirst = String(settings.indentFirstParagraph);
  dataset.indentAfterBreak = String(settings.indentAfterBreak);
  dataset.noAi = String(!aiAllowed(settings.offlineMode));
}
