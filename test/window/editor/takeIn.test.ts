import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openSubject } from './page.ts';

declare const subject: typeof import('./subject.ts');

const page = await openSubject();
after(() => page[Symbol.asyncDispose]());

test('what is typed after another program changed the file stands where the writer was, and is whole', async () => {
  /** The text with its cursor, what was typed and saved last, what the file became, what is typed next, and the outcome. */
  const cases: [string, string, string, string, string][] = [
    [
      'The first line.\n\nShe opened| the door.\n\nThe last line.',
      '',
      'The very first line.\n\nShe opened the door.\n\nThe final line.\n',
      ' slowly',
      'The very first line.\n\nShe opened slowly the door.\n\nThe final line.\n',
    ],
    ['One.\n\nShe went|', ' ', 'One, two.\n\nShe went\n', 'home.', 'One, two.\n\nShe went home.\n'],
    ['One.\n\nShe went|', ' ', 'One.\n\nShe went in. He left.\n', 'home', 'One.\n\nShe went home in. He left.\n'],
    ['One.\n\nThe end.|', '\n', 'First.\n\nThe end.\n', 'New words', 'First.\n\nThe end.\n\nNew words\n'],
    ['The end.|', '\n', 'The end.\n\nMore.\n', 'New words', 'The end.\n\nNew words\n\nMore.\n'],
    ['- One\n- Two|', '\n', 'First.\n\n- One\n- Two\n', 'Three', 'First.\n\n- One\n- Two\n- Three\n'],
    ['She “went” |home.', '', 'She "went" home, alone.\n', 'right ', 'She "went" right home, alone.\n'],
    ['She went| home.', '', 'New.\n\n> She **went** home.\n', ' right', 'New.\n\n> She **went right** home.\n'],
    ['Go on. She went| home. He left.', '', 'Go on. He left.\n', ' Now.', 'Go on. Now. He left.\n'],
    ['The last long| line.', '', 'The last line.\n', '', 'The last line.\n'],
    ['She op|ened the door.', '', 'She shut the door.\n', 's', 'She shuts the door.\n'],
    ['One.|', '', 'Two.\n\nOne.\n\nThree.\n', ' So.', 'Two.\n\nOne. So.\n\nThree.\n'],
    [
      'She went| home.\n\nOne.\n\nTwo.',
      '',
      'One.\n\nTwo.\n\nShe went home.\n',
      ' right',
      'One.\n\nTwo.\n\nShe went right home.\n',
    ],
    ['|', '', 'Theirs.\n', '', 'Theirs.\n'],
  ];
  const written = await page.evaluate(
    (cases) =>
      cases.map(([text, before, file, next]) => {
        const editor = subject.editorWith(text);
        const type = (typed: string) =>
          typed === '\n'
            ? editor.commands.keyboardShortcut('Enter')
            : editor.view.dispatch(editor.state.tr.insertText(typed));
        if (before) type(before);
        // Twice, as programs do: what was kept for the writer has to outlive the second time, too.
        const live = subject.liveText(editor);
        live.replaceWith(file);
        if (text !== '|') live.replaceWith(''); // as a program leaves it for a moment
        live.replaceWith(`${file}\nAnd on.\n`);
        subject.liveText(editor).replaceWith(file);
        if (next) type(next);
        return subject.docToMarkdown(editor.state.doc);
      }),
    cases,
  );
  for (const [at, [text, , , , wanted]] of cases.entries()) assert.equal(written[at], wanted, text);
});

test('between two changes a selected word stays selected, and what was typed there can still be undone', async () => {
  const result = await page.evaluate(() => {
    const editor = subject.editorWith('One.\n\nShe |opened| the door.\n\nThree.');
    editor.view.dispatch(editor.state.tr.insertText(' Then', editor.state.doc.content.size - 9));
    subject.liveText(editor).replaceWith('One, two.\n\nShe opened the door. Then\n\nThree, four.\n');
    const { doc, selection } = editor.state;
    const selected = doc.textBetween(selection.from, selection.to);
    editor.commands.undo();
    return [selected, subject.docToMarkdown(editor.state.doc)];
  });
  assert.deepEqual(result, ['opened', 'One, two.\n\nShe opened the door.\n\nThree, four.\n']);
});

test('a letter replaces selected words, and none that another program has put in their place', async () => {
  const written = await page.evaluate(() =>
    ['She closed the old door.\n', 'It fell shut by itself.\n'].map((file) => {
      const editor = subject.editorWith('She |opened the door|.');
      subject.liveText(editor).replaceWith(file);
      editor.view.dispatch(editor.state.tr.insertText('X'));
      return subject.docToMarkdown(editor.state.doc).replace('X', '');
    }),
  );
  assert.deepEqual(written, ['She closed the old door.\n', 'It fell shut by itself.\n']);
});

test('a while after another program has replaced the text, the writer is where the cursor stands now', async () => {
  const written = await page.evaluate(() => {
    const editor = subject.editorWith('One.\n\nTwo. Three.|\n\nFour.');
    const live = subject.liveText(editor);
    live.replaceWith('She went.\n');
    const { now } = performance;
    performance.now = () => now.call(performance) + 60_000;
    live.replaceWith('She went. He left.\n');
    performance.now = now;
    editor.view.dispatch(editor.state.tr.insertText(' So.'));
    return subject.docToMarkdown(editor.state.doc);
  });
  assert.equal(written, 'She went. So. He left.\n');
});

test('an input method begins anew in a paragraph that another program changes, and does not write all of it twice', async () => {
  const input = await page.context().newCDPSession(page);
  await page.evaluate(() => subject.editorWith('One.\n\nTwo|.').view.focus());
  await input.send('Input.imeSetComposition', { text: 'にほ', selectionStart: 2, selectionEnd: 2 });
  const composed = await page.evaluate(() => {
    const { editor } = document.activeElement as unknown as { editor: Parameters<typeof subject.liveText>[0] };
    const heard: string[] = [];
    editor.view.dom.addEventListener('compositionend', ({ data }) => heard.push(data));
    for (const file of ['First.\n\nTwoにほ.\n', 'First.\n\nTwoにほ, new.\n']) {
      subject.liveText(editor).replaceWith(file);
      heard.push(subject.docToMarkdown(editor.state.doc));
    }
    return heard;
  });
  assert.deepEqual(composed, ['First.\n\nTwoにほ.\n', 'にほ', 'First.\n\nTwoにほ, new.\n']);
});
