import { type ReactNode, useId, useState } from 'react';
import { Icon } from './Icon.tsx';

interface PdfSectionProps {
  title: string;
  /** What is set in it, in one line; shown while it is closed. */
  summary?: ReactNode;
  defaultOpen?: boolean;
  children: ReactNode;
}

/** Settings under a heading that opens and closes them. */
export function PdfSection({ title, summary, defaultOpen = true, children }: PdfSectionProps) {
  const [isOpen, setOpen] = useState(defaultOpen);
  const body = useId();
  return (
    <section className="section">
      <h3>
        <button
          type="button"
          className="fold"
          aria-expanded={isOpen}
          aria-controls={isOpen ? body : undefined}
          onClick={() => setOpen(!isOpen)}
        >
          <Icon name="chevronRight" size={14} />
          <b>{title}</b>
          {!isOpen && summary && <span className="cut">{summary}</span>}
        </button>
      </h3>
      {isOpen && <div id={body}>{children}</div>}
    </section>
  );
}
