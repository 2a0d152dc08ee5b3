import { Icon } from '../kit/Icon.tsx';

/** The free place on the shelf. */
export function NewBookTile({ onCreate, onImport }: { onCreate: () => void; onImport: () => void }) {
  return (
    <article className="book-card new-book">
      <span className="free-place">
        <Icon name="plus" />
      </span>
      <div className="about">
        <button type="button" className="book-title" onClick={onCreate}>
          Create new book
        </button>
        <button type="button" className="link" onClick={onImport}>
          <Icon name="upload" size={14} />
          Import a manuscript
        </button>
        <p className="caption">.docx .doc .odt .epub .pdf .md .txt</p>
      </div>
    </article>
  );
}
