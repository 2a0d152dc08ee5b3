/** How much text one page holds, in characters: more than thirty novels. A much longer one would take the page down. */
export const LONGEST_CHAPTER = 20_000_000;
