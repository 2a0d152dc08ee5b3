import type { CSSProperties } from 'react';
import type { CopyrightBlock } from '../../shared/book/copyright.ts';

interface CopyrightPreviewProps {
  blocks: CopyrightBlock[];
  note: string;
  pageStyle: CSSProperties | undefined;
}

const lineClass = (line: CopyrightBlock) =>
  line.blank ? 'blank' : [line.italic && 'italic', line.bold && 'bold'].filter(Boolean).join(' ');

/** The copyright page as it will be printed: its lines stand at the foot of the page. */
export function CopyrightPreview({ blocks, note, pageStyle }: CopyrightPreviewProps) {
  return (
    <figure className="copyright-preview">
      <figcaption className="label">Preview</figcaption>
      <div className="printed-page" style={pageStyle}>
        {blocks.map((line, at) => (
          <p key={at} className={lineClass(line)}>
            {line.text}
          </p>
        ))}
      </div>
      {note && <p className="caption">{note}</p>}
    </figure>
  );
}
