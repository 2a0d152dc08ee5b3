import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';

/** Tells of each press in the text, which does there what it always does. */
export const pressable = (name: string, press: (target: EventTarget | null) => void) =>
  Extension.create({
    name,
    addProseMirrorPlugins: () => [
      new Plugin({
        props: {
          handleClick: (_view, _pos, { target }) => {
            press(target);
            return false;
          },
        },
      }),
    ],
  });
