import { useEffect, useState } from 'react';
import { useShowError } from '../../app/useShowError.ts';

const COPIED_MS = 1800;

/** A line to hand on as it stands. */
export function CopyLine({ text }: { text: string }) {
  const [copies, setCopies] = useState(0);
  const showError = useShowError();
  useEffect(() => {
    if (!copies) return;
    const timer = setTimeout(() => setCopies(0), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copies]);
  const copy = () => navigator.clipboard.writeText(text).then(() => setCopies((count) => count + 1), showError);
  return (
    <div className="copy-line">
      <code>{text}</code>
      <button type="button" className="btn small" onClick={copy}>
        {copies ? 'Copied' : 'Copy'}
      </button>
    </div>
  );
}
