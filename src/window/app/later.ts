import { type ComponentType, createElement, useEffect, useState } from 'react';

/**
 * A part of the window whose code is fetched when it is first shown, or before, so that the window does not wait for it
 * at the start. React's own way for this holds back what has arrived for a third of a second, lest a screen flickers.
 */
export function later<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let Loaded: ComponentType<Props> | undefined;
  return (props) => {
    const [, redraw] = useState(false);
    useEffect(() => {
      if (Loaded) return;
      void load().then((component) => {
        Loaded = component;
        redraw(true);
      });
    }, []);
    return Loaded ? createElement(Loaded, props) : null;
  };
}
