import assert from 'node:assert/strict';
import type { Page } from 'playwright-core';

/** What the focus is on, by its name. */
export const focused = (page: Page) =>
  page.evaluate(() => {
    const element = document.activeElement as HTMLInputElement;
    return element.ariaLabel || element.labels?.[0]?.textContent?.trim() || element.textContent;
  });

/** Waits by the clock of the page: on a busy machine, what it does after a moment is late, too. */
export const pageWaits = (page: Page, milliseconds: number) =>
  page.evaluate((wait) => new Promise((passed) => setTimeout(passed, wait)), milliseconds);

/** A window that opens by itself, or late, hears no key at first. */
export const keysAreHeard = (page: Page) => pageWaits(page, 700);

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

/** Presses Enter twice in quick succession: between the two, a busy machine may take longer than a finger. */
export async function pressEnterTwice(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const start = Date.now();
  for (const time of [start, start + 200]) {
    const key = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13, timestamp: time / 1000 };
    await session.send('Input.dispatchKeyEvent', { type: 'keyDown', text: '\r', ...key });
    await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  }
  await session.detach();
}
