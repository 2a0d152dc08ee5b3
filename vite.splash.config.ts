import { defineConfig, type Plugin } from 'vite';

/** Puts scripts and styles into the page itself, which then needs no second file. */
const inOneFile: Plugin = {
  name: 'in-one-file',
  enforce: 'post',
  generateBundle(_options, bundle) {
    const page = bundle['index.html'];
    if (page?.type !== 'asset') return;
    let html = String(page.source);
    for (const [name, part] of Object.entries(bundle)) {
      if (part === page) continue;
      const tag = new RegExp(`<(script|link)[^>]*"\\./${name.replaceAll('.', '\\.')}"[^>]*>(</script>)?`);
      const text =
        part.type === 'chunk' ? `<script type="module">${part.code}</script>` : `<style>${part.source}</style>`;
      html = html.replace(tag, () => text);
      delete bundle[name];
    }
    page.source = html;
  },
};

/** The page of the start-up screen. */
export default defineConfig({
  root: 'src/splash',
  base: './',
  plugins: [inOneFile],
  build: {
    outDir: '../../build/splash',
    emptyOutDir: true,
    assetsInlineLimit: 1e6,
    modulePreload: false,
    cssCodeSplit: false,
    rolldownOptions: { output: { entryFileNames: 'splash.js', assetFileNames: 'splash[extname]' } },
  },
});
