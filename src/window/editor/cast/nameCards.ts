import { Viewed } from '../../kit/viewed.ts';

/** Where a name stands on the screen. */
export type NameBox = Pick<DOMRect, 'left' | 'top' | 'bottom'>;

export interface ShownCard {
  ids: readonly string[];
  at: NameBox;
}

const SHOW_DELAY_MS = 450;
/** Long enough to reach the card with the pointer. */
const HIDE_DELAY_MS = 250;

const STORED_AS = 'ml-character-cards';

/** What the pointer is on: a name of the text, as the marks say whose it is. */
export type PointedName = Pick<HTMLElement, 'isConnected' | 'getBoundingClientRect'> & {
  dataset: { char?: string };
};

/** Whether and when the card of a name is shown. */
export class NameCards extends Viewed<{ isOn: boolean; card: ShownCard | undefined }> {
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Whose card is about to be shown. */
  #awaited: string | undefined;

  constructor() {
    super({ isOn: readsOn(), card: undefined });
  }

  #soon(step: () => void, delay: number): void {
    this.#stay();
    this.#timer = setTimeout(step, delay);
  }

  /** What was about to happen does not. */
  #stay(): void {
    clearTimeout(this.#timer);
    this.#awaited = undefined;
  }

  /** The pointer moves on a name. */
  point(name: PointedName): void {
    const { isOn, card } = this.getView();
    const whose = name.dataset.char;
    if (!isOn || !whose || whose === this.#awaited) return;
    this.#stay();
    if (card?.ids.join(' ') === whose) return;
    this.#soon(() => {
      this.#awaited = undefined;
      if (!name.isConnected) return;
      const { left, top, bottom } = name.getBoundingClientRect();
      this.show({ card: { ids: whose.split(' '), at: { left, top, bottom } } });
    }, SHOW_DELAY_MS);
    this.#awaited = whose;
  }

  /** The pointer has left the name, or its card. */
  readonly leave = (): void => this.#soon(this.hide, HIDE_DELAY_MS);

  /** The pointer is on the card. */
  readonly enter = (): void => this.#stay();

  readonly hide = (): void => {
    this.#stay();
    if (this.getView().card) this.show({ card: undefined });
  };

  readonly turn = (isOn: boolean): void => {
    this.hide();
    this.show({ isOn });
    try {
      localStorage.setItem(STORED_AS, isOn ? 'on' : 'off');
    } catch {} // then it holds until another chapter opens
  };
}

function readsOn(): boolean {
  try {
    return localStorage.getItem(STORED_AS) !== 'off';
  } catch {
    return true;
  }
}
