import { useLayoutEffect, useRef } from 'react';

interface FormattedProps {
  /** HTML of the citation processor, or made from Markdown. Both hold only tags of their own. */
  html: string;
  /** What the citations in it print, in their order; the others stay as written. */
  cites?: readonly (string | null)[] | undefined;
}

/** A text as it prints. */
export function Formatted({ html, cites }: FormattedProps) {
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    element.current!.innerHTML = html;
    for (const [at, cite] of element.current!.querySelectorAll('[data-type="cite"]').entries())
      if (cites?.[at]) cite.innerHTML = cites[at];
  }, [html, cites]);
  return <div ref={element} className="passage" />;
}
