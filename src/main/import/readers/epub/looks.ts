/** What a style sheet says of an element's look, as far as it means something in a manuscript. */
export interface Look {
  bold?: boolean;
  italic?: boolean;
  struck?: boolean;
  center?: boolean;
  breakBefore?: boolean;
  hidden?: boolean;
}

/** A declaration's effect by its property; values are in lower case. */
const EFFECTS: Record<string, (value: string) => Look> = {
  'font-weight': (value) => ({ bold: /^(?:bold|bolder|[6-9]00)/.test(value) }),
  'font-style': (value) => ({ italic: /^(?:italic|oblique)/.test(value) }),
  'text-decoration': (value) => ({ struck: value.includes('line-through') }),
  'text-align': (value) => ({ center: value.startsWith('center') }),
  'page-break-before': (value) => ({ breakBefore: /^(?:always|left|right)/.test(value) }),
  'break-before': (value) => ({ breakBefore: /^(?:page|left|right|recto|verso)/.test(value) }),
  display: (value) => ({ hidden: value.startsWith('none') }),
};

export function lookOf(declarations: string): Look {
  const look: Look = {};
  for (const declaration of declarations.split(';')) {
    const [property = '', value = ''] = declaration.split(':');
    Object.assign(look, EFFECTS[property.trim().toLowerCase()]?.(value.trim().toLowerCase()));
  }
  return look;
}

/** The looks of a style sheet by element, ".class" or "element.class". */
export type StyleSheet = ReadonlyMap<string, Look>;

/**
 * Reads the rules whose selector is an element, a class or both. What depends on the elements around is left out. Rules for some
 * devices alone hide nothing: text that an old reader does not show is no less a part of the book.
 */
export function readStyleSheet(css: string): StyleSheet {
  const looks = new Map<string, Look>();
  const rules = css
    .replace(/\/\*.*?(?:\*\/|$)/gs, '')
    .replace(/@[^@;{}]*(?:;|\{((?:[^{}]*\{[^{}]*\})*)[^{}]*\})/g, (_, inside = '') =>
      inside.replace(/\bdisplay\s*:/gi, ''),
    )
    .matchAll(/(?<![^{}])([^{}]+)\{([^{}]*)\}/g);
  for (const [, selectors = '', declarations = ''] of rules) {
    const look = lookOf(declarations);
    if (Object.keys(look).length)
      for (const selector of selectors.split(',').map((text) => text.trim()))
        if (/^[\w-]*(?:\.[\w-]+)?$/.test(selector)) looks.set(selector, { ...looks.get(selector), ...look });
  }
  return looks;
}
