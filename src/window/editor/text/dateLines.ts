import { type AnyExtension, InputRule, Node } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
import { liftTarget } from '@tiptap/pm/transform';

const NUMBERED = /^\s*\d+[.)]\s/;

/**
 * In a language that writes "4. Januar 1974", such a line is a date and no item: the numbered list that its first signs have
 * begun turns back into text when the month is written. Nor do pasted dates become a list, but only several numbered lines:
 * the list itself would take a letter for a number, and make "10. Smith" of "J. Smith".
 */
export const withDateLines = (extension: AnyExtension, language: () => string): AnyExtension =>
  extension instanceof Node && extension.name === 'orderedList'
    ? extension.extend({
        addInputRules() {
          /** Where the text begins of the item that was typed last. One that Enter has begun goes on in its list. */
          let typedItem: number | undefined;
          const noting = (rule: InputRule): InputRule => ({
            ...rule,
            handler(props) {
              const result = rule.handler(props);
              typedItem = props.state.tr.selection.$from.start();
              return result;
            },
          });
          return [...(this.parent?.() ?? []).map(noting), backToText(language, (start) => start === typedItem)];
        },

        addProseMirrorPlugins() {
          return (this.parent?.() ?? []).map(({ spec }: Plugin) => {
            const makeList = spec.props?.handlePaste;
            return new Plugin({
              ...spec,
              props: {
                ...spec.props,
                handlePaste(view, event, slice) {
                  const text = event.clipboardData?.getData('text/plain') ?? '';
                  const lines = text.split('\n').filter((line) => line.trim());
                  const isItem = (line: string) => NUMBERED.test(line) && !beginsWithDate(line, language());
                  return lines.length > 1 && lines.every(isItem) && makeList?.call(this, view, event, slice);
                },
              },
            });
          });
        },
      })
    : extension;

const backToText = (language: () => string, isNew: (start: number) => boolean): InputRule =>
  new InputRule({
    find: /^\p{L}+\s$/u,
    handler({ state: { tr }, range, match: [month] }) {
      const { $from } = tr.selection;
      const list = $from.node(-2);
      if (list?.type.name !== 'orderedList' || !isNew($from.start())) return null;
      const line = `${list.attrs.start + $from.index(-2)}. ${month}`;
      if (!beginsWithDate(line, language())) return null;
      tr.insertText(line, range.from, range.to);
      const text = tr.selection.$from.blockRange()!;
      tr.lift(text, liftTarget(text)!);
      return undefined;
    },
  });

/** Whether a line begins as the language writes a day and a month, if it has a point behind the day. */
function beginsWithDate(line: string, language: string): boolean {
  const [, written] = /^\s*\d{1,2}\.\s(\p{L}+)(?!\S)/u.exec(line) ?? [];
  if (!written) return false;
  const format = new Intl.DateTimeFormat(language, { day: 'numeric', month: 'long', timeZone: 'UTC' });
  const dates = Array.from({ length: 12 }, (_, month) => format.format(Date.UTC(2000, month, 4)).toLowerCase());
  return dates.includes(`4. ${written.toLowerCase()}`);
}
