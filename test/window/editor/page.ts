import { chromium, type Page } from 'playwright-core';
import { build, type Rollup } from 'vite';
import { findBrowsers } from '../../../src/shell/installedBrowsers.ts';

/** Opens an empty page in a real browser in which `subject` holds everything that `subject.ts` exports. */
export async function openSubject(): Promise<Page & AsyncDisposable> {
  const [output] = (await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      minify: false,
      lib: { entry: `${import.meta.dirname}/subject.ts`, formats: ['iife'], name: 'subject' },
    },
    define: { 'process.env.NODE_ENV': '"production"' },
  })) as Rollup.RollupOutput[];
  const code = output!.output[0].code;
  const browser = await chromium.launch({ executablePath: findBrowsers()[0]! });
  const page = await browser.newPage();
  await page.addScriptTag({ content: code });
  return Object.assign(page, { [Symbol.asyncDispose]: () => browser.close() });
}
