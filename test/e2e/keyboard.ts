import assert from 'node:assert/strict';
import type { Page } from 'playwright-core';

/** What the focus is on, by its name. */
export const focused = (page: Page) =>
  page.evaluate(() => {
    const element = document.activeElement as HTMLInputElement;
    return element.ariaLabel || element.labels?.[0]?.textContent?.trim() || element.textContent;
  });

/** Presses Tab until the focus is on what has that name. */
export async function tabTo(page: Page, name: string): Promise<void> {
  for (let stops = 0; (await focused(page)) !== name; stops++) {
    assert.ok(stops < 60, `Tab does not lead to “${name}”.`);
    await page.keyboard.press('Tab');
  }
}

/** Presses a button without the mouse, once it can be pressed. */
export async function press(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name, exact: true, disabled: false }).last().waitFor();
  await tabTo(page, name);
  await page.keyboard.press('Enter');
}
