import type { ReactNode } from 'react';

interface FactsProps {
  className: string;
  /** What is not set is left out. */
  facts: readonly ReactNode[];
}

/** A few facts in one line, which breaks between them. */
export const Facts = ({ className, facts }: FactsProps) => (
  <p className={`${className} facts`}>
    {facts
      .filter(Boolean)
      .flatMap((fact, at, { length }) => [<span key={at}>{at < length - 1 ? <>{fact} ·</> : fact}</span>, ' '])}
  </p>
);
