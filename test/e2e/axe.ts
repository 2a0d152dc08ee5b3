import assert from 'node:assert/strict';
import axe, { type AxeResults } from 'axe-core';
import type { Page } from 'playwright-core';
import { type CustomColors, themeFor, themeVars } from '../../src/shared/themes/index.ts';
import { backgroundInks } from '../../src/window/app/backgroundInks.ts';

/** Schemes of a writer who has changed one colour so far. */
export const ONE_COLOUR_OFF = [
  ['custom', { bg: '#101a40' }],
  ['custom', { panel: '#202030' }],
  ['custom', { text: '#eeeeee' }],
] as const;

/** Puts a colour scheme on the page without changing the settings. */
export async function showScheme(page: Page, id: string, custom?: Partial<CustomColors>): Promise<void> {
  await page.emulateMedia({ reducedMotion: 'reduce' }); // colours change at once
  const theme = themeFor(id, custom);
  // The scheme's own sheet is there from the start; an open chapter may add others.
  await page.evaluate(`(() => {
    const { style, dataset } = document.documentElement;
    dataset.dark = '${theme.dark}';
    for (const [name, value] of ${JSON.stringify(Object.entries(themeVars(theme)))}) style.setProperty(name, value);
    document.adoptedStyleSheets[0].replaceSync(${JSON.stringify(backgroundInks(theme))});
  })()`);
}

/** Fails on whatever axe calls serious, or worse, in the elements that `selector` finds. */
export async function checkAccess(page: Page, selector: string, rules?: string[]): Promise<void> {
  await page.locator(selector).first().waitFor(); // some dialogs load when they are first opened
  const options = { resultTypes: ['violations'], ...(rules && { runOnly: rules }) };
  if (await page.evaluate('typeof axe === "undefined"')) await page.evaluate(axe.source);
  // Halfway from one colour scheme to the next, colours belong to neither.
  await page.evaluate(`Promise.allSettled(document.getAnimations()
    .filter((change) => change instanceof CSSTransition).map(({ finished }) => finished))`);
  const run = `axe.run(${JSON.stringify(selector)}, ${JSON.stringify(options)})`;
  const { violations } = (await page.evaluate(run)) as AxeResults;
  const findings = violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html.slice(0, 200)}\n${node.failureSummary}`));
  assert.deepEqual(findings, []);
}

/** The same in a dark colour scheme and in a light one. */
export async function checkBothSchemes(page: Page, selector: string): Promise<void> {
  for (const scheme of ['lamplight', 'marrowleaf']) {
    await showScheme(page, scheme);
    await checkAccess(page, selector);
  }
}
