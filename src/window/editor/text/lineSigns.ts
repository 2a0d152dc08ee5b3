import { type AnyExtension, type InputRule, Node } from '@tiptap/core';

/**
 * A sign and a blank at the start of a line begin a list, a heading or a quote. Enter behind the sign does not: it ends the
 * line as typed. A lone "#" is the scene break of manuscripts, and "2." a chapter's number. Scene breaks wait for Enter:
 * `sceneBreak` has their signs.
 */
export const withLineSigns = (extension: AnyExtension): AnyExtension =>
  extension instanceof Node
    ? extension.extend({
        addInputRules() {
          return extension.name === 'horizontalRule' ? [] : (this.parent?.() ?? []).map(ifSign);
        },
      })
    : extension;

const ifSign = (rule: InputRule): InputRule => ({
  ...rule,
  handler: (props) => (/\n$|^\d{4}/.test(props.match[0]) ? null : rule.handler(props)), // nor does a year begin a list
});
