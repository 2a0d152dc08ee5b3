/**
 * Something that decides by itself what a part of the screen shows. Components draw its view with
 * `useSyncExternalStore(it.subscribe, it.getView)`.
 */
export abstract class Viewed<View extends object> {
  readonly #listeners = new Set<() => void>();
  #view: View;

  constructor(view: View) {
    this.#view = view;
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  /** The same object until something in it changes. */
  readonly getView = (): View => this.#view;

  protected show(changes: Partial<View>): void {
    this.#view = { ...this.#view, ...changes };
    this.tell();
  }

  /** For what is shown beside the view. */
  protected tell(): void {
    for (const listener of this.#listeners) listener();
  }
}
