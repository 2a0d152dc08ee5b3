import { type ComponentType, createElement, useEffect, useState } from 'react';

type LaterPart<Props> = ComponentType<Props> & {
  /** Fetches it before it is shown: who opens it and types on at once would still type where they were. */
  fetch: () => Promise<void>;
};

/**
 * A part of the window whose code is fetched when it is first shown, or before, so that the window does not wait for it
 * at the start. React's own way for this holds back what has arrived for a third of a second, lest a screen flickers.
 */
export function later<Props extends object>(load: () => Promise<ComponentType<Props>>): LaterPart<Props> {
  let Loaded: ComponentType<Props> | undefined;
  const fetch = async () => {
    Loaded ??= await load();
  };
  const Part = (props: Props) => {
    const [, redraw] = useState(false);
    useEffect(() => {
      if (!Loaded) void fetch().then(() => redraw(true));
    }, []);
    return Loaded ? createElement(Loaded, props) : null;
  };
  return Object.assign(Part, { fetch });
}
