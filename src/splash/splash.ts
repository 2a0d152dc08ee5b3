import './style.css';
import { draw } from './draw.ts';
import { END, type Scene, sceneAt, WORDS_IN, type Word } from './storyboard.ts';

const find = <E extends HTMLElement>(id: string) => document.getElementById(id) as E;
const card = find('card');
const canvas = find<HTMLCanvasElement>('scene');
const mark = find<HTMLImageElement>('mark');
const state = find('state');
const button = find<HTMLButtonElement>('continue');
const pen = canvas.getContext('2d')!;
find<HTMLLinkElement>('icon').href = mark.src;

let areWordsIn = false;
let isOffered = false;
let frame = 0;

function show(scene: Scene): void {
  draw(pen, scene);
  card.style.opacity = String(scene.card);
  mark.style.opacity = String(scene.mark);
  for (const [word, part] of Object.entries(scene.words) as [Word, number][]) {
    const { style } = find(word);
    style.opacity = String(part);
    style.transform = word === 'rule' ? `scaleX(${part})` : `translateY(${8 * (1 - part)}px)`;
  }
}

/** The button waits until the words are in, and has the keyboard from then on. */
function showContinue(): void {
  if (!isOffered || !areWordsIn || button.classList.contains('shown')) return;
  button.classList.add('shown');
  button.focus({ preventScroll: true });
}

function play(): void {
  cancelAnimationFrame(frame);
  for (const fade of card.getAnimations()) fade.cancel();
  canvas.width = canvas.clientWidth * devicePixelRatio;
  canvas.height = canvas.clientHeight * devicePixelRatio;
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
    show(sceneAt(END));
    card.animate({ opacity: [0, 1] }, { duration: 300, easing: 'cubic-bezier(.33, 1, .68, 1)' });
    areWordsIn = true;
    showContinue();
    return;
  }
  let start: number | undefined;
  const next = (now: number) => {
    start ??= now;
    const time = (now - start) / 1000;
    show(sceneAt(time));
    if (time >= WORDS_IN) {
      areWordsIn = true;
      showContinue();
    }
    if (time < END) frame = requestAnimationFrame(next);
  };
  frame = requestAnimationFrame(next);
}

function goOn(): void {
  if (button.classList.contains('shown')) location.hash = 'continue';
}
button.addEventListener('click', goOn);
addEventListener('keydown', (event) => {
  if (!['Enter', 'Escape', ' '].includes(event.key)) return;
  event.preventDefault();
  goOn();
});

/** What the main process calls. */
const splash = {
  setStatus(text?: string): void {
    state.textContent = text ?? '';
    state.hidden = !text;
    state.classList.toggle('busy', /(…|\.\.\.)\s*$/.test(text ?? ''));
  },
  setVersion(text: string): void {
    find('version').textContent = text;
  },
  offerContinue(): void {
    isOffered = true;
    showContinue();
  },
  replay: play,
};
Object.assign(globalThis, { splash });
play();
