import type { Locator } from 'playwright-core';

/**
 * Chooses from the menu of a book on the shelf. Each change has the shelf listed anew a moment later, and a menu closes when
 * that takes its book to another place.
 */
export async function chooseFor(book: Locator, name: string | RegExp): Promise<void> {
  const item = book.page().getByRole('menuitem', { name, exact: true });
  for (let tries = 1; ; tries++) {
    await book.getByTitle('Book actions').click();
    try {
      return await item.click({ timeout: 10_000 });
    } catch (error) {
      if (tries === 5) throw error;
    }
  }
}
