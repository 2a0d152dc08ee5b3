import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { NodeCompiler } from '@myriaddreamin/typst-ts-node-compiler';

const fonts = dirname(createRequire(import.meta.url).resolve('@expo-google-fonts/eb-garamond/package.json'));
const compiler = NodeCompiler.create({
  fontArgs: [{ fontPaths: ['400Regular', '400Regular_Italic', '700Bold'].map((cut) => join(fonts, cut)) }],
});

export const typst = (source: string): void => {
  // It remembers what it set before; each run starts afresh, as ours does.
  compiler.evictCache(0);
  compiler.pdf({ mainFileContent: source });
};
