import { type ComponentType, createElement, lazy, Suspense } from 'react';

/** A dialog whose code is fetched when it is first shown, so that the window does not wait for it at the start. */
export function later<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  const Loaded = lazy(async () => ({ default: await load() }));
  return (props) => createElement(Suspense, null, createElement(Loaded as ComponentType<Props>, props));
}
