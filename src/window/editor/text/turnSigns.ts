import { createChainableState, getExtensionField, type InputRule } from '@tiptap/core';
import { Schema } from '@tiptap/pm/model';
import { EditorState } from '@tiptap/pm/state';
import { typography } from './typography.ts';

const { name, options, storage } = typography;
const context = { name, options, storage, editor: { options: {} } }; // of the editor they ask in which direction it writes
const rules: InputRule[] = getExtensionField(typography, 'addInputRules', context as object as typeof typography)();
const line = new Schema({ nodes: { doc: { content: 'text*' }, text: {} } });

/** What a line becomes whose last sign has just been typed: quotes, dashes and ellipses turn as they do in the text. */
export function turnSigns(typed: string): string {
  const end = typed.length - 1;
  if (!/["'.-]$/.test(typed)) return typed;
  const doc = line.node('doc', null, end > 0 ? line.text(typed.slice(0, end)) : undefined);
  for (const { find, handler } of rules) {
    const match = find instanceof RegExp && find.exec(typed);
    if (!match) continue;
    const state = EditorState.create({ doc });
    const { tr } = state;
    const range = { from: match.index, to: end };
    handler({ state: createChainableState({ state, transaction: tr }), range, match } as Parameters<typeof handler>[0]);
    if (tr.docChanged) return tr.doc.textContent;
  }
  return typed;
}
