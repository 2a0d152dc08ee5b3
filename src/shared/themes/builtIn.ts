import type { Theme } from './index.ts';

type Base = Pick<Theme, 'dark' | 'ok' | 'warn' | 'danger' | 'okSoft' | 'warnSoft' | 'dangerSoft'>;

// biome-ignore format: a table reads across
export const LIGHT: Base = {
  dark: false, ok: '#1f8a5b', warn: '#b7791f', danger: '#d0443e', okSoft: '#e7f6ef', warnSoft: '#fff6e5', dangerSoft: '#fdecec',
};

// biome-ignore format: a table reads across
export const DARK: Base = {
  dark: true, ok: '#5fd39a', warn: '#e0b04a', danger: '#ff7a70', okSoft: '#173326', warnSoft: '#3a2f12', dangerSoft: '#3d1d1d',
};

/** The built-in schemes in the order in which Settings shows them; the first is the default. */
// biome-ignore format: a table reads across
export const THEMES: readonly Theme[] = [
  {
    id: 'marrowleaf', label: 'Marrowleaf', ...LIGHT,
    bg: '#f3f4f6', panel: '#ffffff', subtle: '#fafbfc', hover: '#f0f2f5', border: '#e4e7ec', borderStrong: '#cfd4dc',
    text: '#1d2939', textSoft: '#344054', muted: '#667085', faint: '#98a2b3', accent: '#2d6cdf', accentHover: '#2459bd', accentSoft: '#eaf1fd',
    tabBg: '#e7ebf1', tabText: '#334155', tabMatter: '#d6e2f7', tabMatterText: '#23426f',
  },
  {
    id: 'parchment', label: 'Parchment', ...LIGHT,
    bg: '#efe7d9', panel: '#fffaf1', subtle: '#f8f1e4', hover: '#f1e7d4', border: '#e6dac3', borderStrong: '#d4c3a5',
    text: '#3b2f22', textSoft: '#5a4632', muted: '#87745b', faint: '#a9977d', accent: '#9a4a3c', accentHover: '#7f3b30', accentSoft: '#f6e3dc',
    tabBg: '#eadfcb', tabText: '#5a4330', tabMatter: '#dccab0', tabMatterText: '#4a3624',
  },
  {
    id: 'sage', label: 'Sage', ...LIGHT,
    bg: '#e9efe9', panel: '#fbfdfb', subtle: '#f3f7f3', hover: '#e6eee6', border: '#d7e2d7', borderStrong: '#bccdbc',
    text: '#1f2e24', textSoft: '#33463a', muted: '#5f7466', faint: '#8aa093', accent: '#3f7d58', accentHover: '#326547', accentSoft: '#e2f0e7',
    tabBg: '#dde8df', tabText: '#2f4a39', tabMatter: '#c6d9cb', tabMatterText: '#24452f',
  },
  {
    id: 'harbour', label: 'Harbor', ...LIGHT,
    bg: '#e8eff4', panel: '#fbfdff', subtle: '#f3f8fb', hover: '#e5eef4', border: '#d5e1ea', borderStrong: '#b7c9d6',
    text: '#16283a', textSoft: '#2b4257', muted: '#587187', faint: '#8aa0b2', accent: '#2a7fa8', accentHover: '#216788', accentSoft: '#e0f0f7',
    tabBg: '#dbe7ef', tabText: '#24425a', tabMatter: '#c9e0ec', tabMatterText: '#1d4a63',
  },
  {
    id: 'plum', label: 'Plum', ...LIGHT,
    bg: '#f1e9ef', panel: '#fffbfe', subtle: '#faf4f8', hover: '#f2e7ef', border: '#e6d6e1', borderStrong: '#d1b8c9',
    text: '#2e1a28', textSoft: '#4a2f41', muted: '#7d6074', faint: '#a68ea0', accent: '#9b3d74', accentHover: '#80305f', accentSoft: '#f7e3ee',
    tabBg: '#ecdde7', tabText: '#4f2f45', tabMatter: '#e8cfdf', tabMatterText: '#5c2448',
  },
  {
    id: 'cinnabar', label: 'Cinnabar', ...LIGHT,
    bg: '#f3ebe2', panel: '#fffaf5', subtle: '#faf3eb', hover: '#f3e6d8', border: '#eadac8', borderStrong: '#d8bfa3',
    text: '#33231a', textSoft: '#53392a', muted: '#85695a', faint: '#ad9583', accent: '#c4622d', accentHover: '#a65224', accentSoft: '#fbe7da',
    tabBg: '#efe0d0', tabText: '#5b3a26', tabMatter: '#e3d3b8', tabMatterText: '#4f3b20',
  },
  {
    id: 'graphite', label: 'Graphite', ...LIGHT,
    bg: '#ededeb', panel: '#ffffff', subtle: '#f7f7f5', hover: '#ececea', border: '#e0e0dc', borderStrong: '#c9c9c4',
    text: '#1d1d1b', textSoft: '#3d3d3a', muted: '#6b6b66', faint: '#9a9a94', accent: '#3d3d3a', accentHover: '#252523', accentSoft: '#ececea',
    tabBg: '#e4e4e0', tabText: '#3d3d3a', tabMatter: '#cfcfc8', tabMatterText: '#2d2d2a',
  },
  {
    id: 'lavender', label: 'Lavender', ...LIGHT,
    bg: '#ecebf8', panel: '#fcfcff', subtle: '#f6f5fd', hover: '#ebe9f9', border: '#dddbf2', borderStrong: '#c3bfe6',
    text: '#1f1c3a', textSoft: '#37335a', muted: '#646089', faint: '#9592b5', accent: '#5b54c9', accentHover: '#4943a9', accentSoft: '#ebe9fb',
    tabBg: '#e2e0f5', tabText: '#38336a', tabMatter: '#d6d2f3', tabMatterText: '#3a3393',
  },
  {
    id: 'midnight', label: 'Midnight', ...DARK,
    bg: '#12151c', panel: '#1b1f29', subtle: '#20252f', hover: '#262c38', border: '#2c3240', borderStrong: '#3a4254',
    text: '#e3e8f1', textSoft: '#c4ccda', muted: '#8a94a8', faint: '#697389', accent: '#7fb2ff', accentHover: '#9cc4ff', accentSoft: '#1f2c44',
    tabBg: '#232938', tabText: '#c4ccda', tabMatter: '#24345a', tabMatterText: '#c8dafc',
  },
  {
    id: 'lamplight', label: 'Lamplight', ...DARK,
    bg: '#171411', panel: '#221e1a', subtle: '#28231e', hover: '#2f2924', border: '#37302a', borderStrong: '#4a4038',
    text: '#efe6da', textSoft: '#d6c9b7', muted: '#a3937f', faint: '#7d6f5f', accent: '#e3a35b', accentHover: '#edb878', accentSoft: '#3a2c1c',
    tabBg: '#2c2620', tabText: '#d6c9b7', tabMatter: '#3d3121', tabMatterText: '#ead6b3',
  },
  {
    id: 'forest', label: 'Forest night', ...DARK,
    bg: '#0f1714', panel: '#17211d', subtle: '#1c2722', hover: '#213029', border: '#26352e', borderStrong: '#34483e',
    text: '#e2ede6', textSoft: '#c2d3c8', muted: '#86a092', faint: '#647d70', accent: '#6cc49a', accentHover: '#8bd4b0', accentSoft: '#1b3328',
    tabBg: '#1f2c26', tabText: '#c2d3c8', tabMatter: '#1d3d2e', tabMatterText: '#bfe5cf',
  },
  {
    id: 'contrast', label: 'High contrast', ...LIGHT,
    bg: '#ffffff', panel: '#ffffff', subtle: '#f5f5f5', hover: '#e8e8e8', border: '#767676', borderStrong: '#000000',
    text: '#000000', textSoft: '#000000', muted: '#333333', faint: '#555555', accent: '#003db8', accentHover: '#002a80', accentSoft: '#dce5ff',
    tabBg: '#e6e6e6', tabText: '#000000', tabMatter: '#d0dcff', tabMatterText: '#000000',
  },
];
