import { defineConfig } from 'vite';

/** The page of the window that shows a print PDF: a few files side by side, which load nothing else. */
export default defineConfig({
  root: 'src/preview',
  base: './',
  worker: { format: 'es', rolldownOptions: { output: { entryFileNames: 'reader.js' } } },
  build: {
    outDir: '../../build/preview',
    emptyOutDir: true,
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 5000,
    license: { fileName: 'licences.md' },
    rolldownOptions: {
      output: { entryFileNames: '[name].js', chunkFileNames: '[name].js', assetFileNames: 'viewer[extname]' },
    },
  },
});
