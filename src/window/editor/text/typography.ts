import { type InputRule, textInputRule } from '@tiptap/core';
import { Typography } from '@tiptap/extension-typography';

/**
 * What is replaced while the writer types: quotes, the dash and the ellipsis, and nothing else. Undo gives back what was typed.
 * Backspace does not, since the sign that the writer then types in its place would stand beside it.
 */
export const typography = Typography.extend({
  addInputRules() {
    return [
      // Behind a line break, which the rules for the beginning of a line do not know
      textInputRule({ find: /(?<=\n)"$/, replace: '“' }),
      textInputRule({ find: /(?<=\n)'$/, replace: '‘' }),
      ifNoneIsOpen(textInputRule({ find: /[-–—](")$/, replace: '“' }), /“[^”]*$/),
      ifNoneIsOpen(textInputRule({ find: /[-–—](')$/, replace: '‘' }), /‘(?:[^’]|’(?=\p{L}))*$/u), // an apostrophe closes none
      ...(this.parent?.() ?? []),
    ].map((rule) => ({ ...rule, undoable: false }));
  },
}).configure({
  oneHalf: false,
  oneQuarter: false,
  threeQuarters: false,
  plusMinus: false,
  notEqual: false,
  laquo: false,
  raquo: false,
  multiplication: false,
  superscriptTwo: false,
  superscriptThree: false,
  leftArrow: false,
  rightArrow: false,
  copyright: false,
  trademark: false,
  servicemark: false,
  registeredTrademark: false,
});

/** Behind a dash a quotation mark ends the speech that is broken off there. Where nobody speaks, it begins one. */
const ifNoneIsOpen = (rule: InputRule, open: RegExp): InputRule => ({
  ...rule,
  handler(props) {
    const { parent, parentOffset } = props.state.doc.resolve(props.range.from);
    return open.test(parent.textBetween(0, parentOffset, '', ' ')) ? null : rule.handler(props);
  },
});
