import type { ReactNode } from 'react';
import { APP_NAME } from '../../shared/brand.ts';
import type { ReleaseNote } from '../../shared/update/types.ts';

/** What a version brought, under a heading. */
export const ReleaseChanges = ({ entry: { title, items }, heading }: { entry: ReleaseNote; heading: ReactNode }) => (
  <section>
    <h3>{heading}</h3>
    {title && (
      <p>
        <i>{title}</i>
      </p>
    )}
    <ul>
      {items.map((item) => (
        <li key={item}>{item}</li>
      ))}
    </ul>
  </section>
);

export const ReleaseNoteEntry = ({ entry, running }: { entry: ReleaseNote; running: string }) => (
  <ReleaseChanges
    entry={entry}
    heading={
      <>
        {APP_NAME} {entry.version} {entry.version === running && <span className="tag">Installed</span>}{' '}
        {entry.date && <small className="caption">{entry.date}</small>}
      </>
    }
  />
);
