import { type AnyExtension, type InputRule, Node } from '@tiptap/core';

/**
 * A sign and a blank at the start of a line begin a list, a heading or a quote. Enter behind the sign does not: it ends the
 * line as typed. A lone "#" is the scene break of manuscripts, and "2." a chapter's number.
 */
export const withLineSigns = (extension: AnyExtension): AnyExtension =>
  extension instanceof Node && extension.name !== 'horizontalRule'
    ? extension.extend({
        addInputRules() {
          return (this.parent?.() ?? []).map(ifSign);
        },
      })
    : extension;

const ifSign = (rule: InputRule): InputRule => ({
  ...rule,
  handler: (props) => (/\n$|^\d{4}/.test(props.match[0]) ? null : rule.handler(props)), // nor does a year begin a list
});
