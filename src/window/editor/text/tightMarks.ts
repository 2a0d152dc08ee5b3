import { type AnyExtension, type InputRule, Mark, type PasteRule } from '@tiptap/core';

/**
 * Bold, italic and struck text can be typed or pasted between its Markdown signs. A sign beside a blank is none: "2 * 3 * 4"
 * keeps its asterisks.
 */
export const withTightSigns = (extension: AnyExtension): AnyExtension =>
  extension instanceof Mark
    ? extension.extend({
        addInputRules() {
          return (this.parent?.() ?? []).map(ifTight<InputRule>);
        },
        addPasteRules() {
          return (this.parent?.() ?? []).map(ifTight<PasteRule>);
        },
      })
    : extension;

const ifTight = <Rule extends InputRule | PasteRule>(rule: Rule): Rule => ({
  ...rule,
  handler(props: Parameters<Rule['handler']>[0]) {
    const between = props.match.at(-1) ?? '';
    return between === between.trim() ? rule.handler(props as never) : undefined;
  },
});
