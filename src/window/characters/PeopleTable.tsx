import type { ReactNode } from 'react';

interface PeopleTableProps {
  /** Above the names. */
  heading: string;
  /** A row for each person, with a cell for each column. */
  children: ReactNode;
}

/** Who comes in: a box to tick, the name, the group, the importance and the words. */
export const PeopleTable = ({ heading, children }: PeopleTableProps) => (
  <table className="table people">
    <thead>
      <tr>
        <th scope="col">
          <span className="unseen">Import</span>
        </th>
        {[heading, 'Group', 'Importance', 'Words'].map((name) => (
          <th key={name} scope="col">
            {name}
          </th>
        ))}
      </tr>
    </thead>
    <tbody>{children}</tbody>
  </table>
);
