import type { ComponentType } from 'react';

interface HostedProps<Props> {
  parts: readonly ComponentType<Props>[];
  /** What each of them is given. */
  props: Props;
}

/** Draws the parts of one place in their order. */
export function Hosted<Props extends object = object>({ parts, props }: HostedProps<Props>) {
  return parts.map((Part, at) => <Part key={at} {...props} />);
}
