import { backgroundVars, type Theme, themeVars } from '../../shared/themes/index.ts';

/** What has a ground of its own on the window's background, and so the scheme's own text. */
const PANELS = `.topbar, .welcome, .menubar, .menu, .modal, .pop, .busy > div, .sheet, .side, .cast-list, .entry, .conversions,
  .panes, .copy-line, .remark.active, .find-box span, .found-in mark, .btn:not(.quiet), .input,
  .choice [aria-pressed="true"], .choice [aria-checked="true"]`;

/** The rules by which text on the background differs from text on panels, where one colour would not do for both. */
export function backgroundInks(theme: Theme): string {
  const onBackground = backgroundVars(theme);
  if (!onBackground) return '';
  const all = Object.entries(themeVars(theme)).filter(([name]) => name in onBackground);
  const rule = (vars: [string, string][]) =>
    `{ color: var(--text); --focus: 2px solid var(--accent-text); --line: 1px solid var(--border);
      --outline: 1px solid var(--border-strong); ${vars.map((each) => each.join(': ')).join('; ')} }`;
  return `body ${rule(Object.entries(onBackground))} :where(${PANELS}) ${rule(all)}`;
}
