import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { AiServices, keyOf } from '../ai/services.ts';
import { checkAccess, showScheme } from './axe.ts';
import { startProgram } from './program.ts';

const picture = await sharp({ create: { width: 60, height: 90, channels: 3, background: 'gray' } })
  .jpeg()
  .toBuffer();

/** A PDF of printed pages and of pictures of pages. */
async function pdf(printed: string[], scanned: number): Promise<Uint8Array> {
  const document = await PDFDocument.create();
  const font = await document.embedFont(StandardFonts.TimesRoman);
  for (const text of printed) document.addPage([300, 400]).drawText(text, { x: 30, y: 300, size: 12, font });
  const image = await document.embedJpg(picture);
  for (let at = 0; at < scanned; at++) document.addPage([300, 400]).drawImage(image);
  return document.save();
}

const services = await AiServices.start();
const program = await startProgram({
  env: { MARROWLEAF_AI_HOSTS: services.hosts },
  files: {
    'in/Printed.pdf': await pdf(['Chapter 1\nThe bus put her down at the bridge.'], 0),
    'in/Mixed.pdf': await pdf(['Chapter 1\nThe bus put her down at the bridge.'], 1),
    'in/Scan.pdf': await pdf([], 25),
  },
});
after(async () => {
  await program[Symbol.asyncDispose]();
  await services[Symbol.asyncDispose]();
});

const dialog = (name: string | RegExp) => program.page.getByRole('dialog', { name });
const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const line = (text: string | RegExp) => program.page.locator('.conversions').getByText(text);
const importFile = async (name: string) => {
  await program.answerDialog(join(program.documents, 'in', name));
  await button('Import manuscript').click();
};
const checkBothSchemes = async () => {
  for (const scheme of ['lamplight', 'marrowleaf']) {
    await showScheme(program.page, scheme);
    await checkAccess(program.page, '.modal, .conversions');
  }
};

test('a PDF becomes a book; of one with scans the writer first hears what would be lost', async () => {
  await importFile('Printed.pdf');
  await dialog('Import “Printed.pdf”').getByText('The bus put her down').first().waitFor();
  await button('Cancel').click();
  await importFile('Mixed.pdf');
  await dialog('Importing “Mixed.pdf”').getByText('1 of 2 pages are pictures of pages (a scan)').waitFor();
  await checkBothSchemes();
  await button('Import the text').click();
  await dialog('Import “Mixed.pdf”').getByText('The bus put her down').first().waitFor();
  await button('Cancel').click();
});

test('a scan is read by an AI service, outlives a killed program, and is imported when it is ready', async () => {
  const providers = { anthropic: { apiKey: keyOf('anthropic'), model: '' } };
  await program.invoke('settings:save', { encryptApiKeys: false, providers });
  const isLoaded = program.page.waitForEvent('load');
  await program.invoke('app:reload').catch(() => {}); // its answer may not outlive the page
  await isLoaded;
  await importFile('Scan.pdf');
  await button('Convert with AI…').click();
  await checkBothSchemes();

  const asked: string[] = [];
  const held = Promise.withResolvers<void>();
  let isHeld = true;
  services.say = async (_system, user) => {
    const pages = /pages (\d+ to \d+)/.exec(user)![1]!;
    asked.push(pages);
    if (isHeld && pages === '11 to 20') await held.promise;
    return { content: `# Chapter ${asked.length}\n\nThe text of pages ${pages}.` };
  };
  await button('Convert with Anthropic (Claude)').click();
  await line('Converting “Scan.pdf”: 2 of 3 parts').waitFor();
  program.process.kill('SIGKILL');
  await program.ended();
  await program.start();
  await line('Conversion of “Scan.pdf” stopped after 1 of 3 parts').waitFor();
  await checkBothSchemes();
  isHeld = false;
  held.resolve();
  await program.page.waitForTimeout(100);
  asked.length = 0;
  await button('Go on').click();

  const ready = dialog('Your PDF is converted');
  await ready.waitFor();
  assert.deepEqual(asked, ['11 to 20', '21 to 25']);
  const text = await readFile(join(program.documents, 'in/Scan (converted by AI).md'), 'utf8');
  assert.match(text, /pages 1 to 10\.\n\n# .*\n\n.*pages 11 to 20\.\n\n# .*\n\n.*pages 21 to 25\.\n$/);
  await checkBothSchemes();
  await ready.getByRole('button', { name: 'Later' }).click();
  await line('“Scan (converted by AI).md” is ready').waitFor();
  await button('Import').click();
  await dialog('Import “Scan (converted by AI).md”').waitFor();
  assert.equal(await program.page.locator('.conversions').count(), 0);
});

test('pages that the service does not read are named; the rest can be imported, and these asked for again', async () => {
  const asked: string[] = [];
  let isRefusing = true;
  services.say = (_system, user) => {
    const pages = /pages (\d+ to \d+)/.exec(user)![1]!;
    asked.push(pages);
    const isRefused = isRefusing && pages === '11 to 20';
    return { content: isRefused ? "I can't transcribe copyrighted pages." : `The text of pages ${pages}.` };
  };
  await button('Cancel').click();
  await importFile('Scan.pdf');
  await button('Convert with AI…').click();
  await button('Convert with Anthropic (Claude)').click();
  await line('failed: Anthropic (Claude) refused to read pages 11 to 20.').waitFor();
  await checkBothSchemes();
  await button('Import').click();
  const review = dialog('Import “Scan (converted by AI).md”');
  await review.getByText('[Pages 11 to 20 are missing.]').waitFor();
  await button('Cancel').click();
  isRefusing = false;
  asked.length = 0;
  await button('Go on').click();
  await dialog('Your PDF is converted').waitFor();
  assert.deepEqual(asked, ['11 to 20']);
});
