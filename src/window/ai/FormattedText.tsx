import type { ReactNode } from 'react';
import { mdToBlocks } from '../../shared/book/markdown/index.ts';
import type { Run } from '../../shared/book/types.ts';

/** Text from an AI as it is meant, made of nothing but elements of our own: no pictures, links or HTML come with it. */
export const FormattedText = ({ md }: { md: string }) =>
  mdToBlocks(md).map(({ type, list, quote, runs = [] }, at) => {
    const text = runs.map(runElement);
    if (type === 'hr') return <p key={at}>* * *</p>;
    if (type === 'h')
      return (
        <p key={at}>
          <b>{text}</b>
        </p>
      );
    if (!text.length) return null;
    const indent = list ? list.depth : quote ? 1 : 0;
    return (
      <p key={at} style={indent ? { marginInlineStart: `${indent * 1.2}em` } : undefined}>
        {list && !list.continued && (list.ordered ? `${list.index}. ` : '• ')}
        {text}
      </p>
    );
  });

function runElement(run: Run, at: number): ReactNode {
  if (run.br) return <br key={at} />;
  let words: ReactNode = run.text ?? '';
  if (run.b) words = <b>{words}</b>;
  if (run.i) words = <i>{words}</i>;
  if (run.s) words = <s>{words}</s>;
  return <span key={at}>{words}</span>;
}
