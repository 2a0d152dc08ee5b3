/** The kinds of entry of a generated book index. The descriptions are read by the AI that proposes the entries. */
export const INDEX_CATEGORIES: readonly {
  readonly id: string;
  readonly label: string;
  readonly desc: string;
}[] = [
  {
    id: 'people',
    label: 'People and characters',
    desc: 'People by their full names. Give variants and aliases as cross-references ("Oriel Tamsin Vane"; "Vane, Oriel Tamsin"; see also "The Heron" when that is the same person). In fiction, take the major and recurring characters, and a minor one only when a reader might look that character up. Titles and epithets usually belong under the name and are no entries of their own.',
  },
  {
    id: 'places',
    label: 'Places and settings',
    desc: 'Countries, cities, regions, buildings, fictional locations and named sites that matter to the argument or the story. Usually leave out places that are only mentioned in passing.',
  },
  {
    id: 'organizations',
    label: 'Organizations and institutions',
    desc: 'Governments, armies, companies, orders, schools, religious bodies and named groups.',
  },
  {
    id: 'subjects',
    label: 'Subjects and concepts',
    desc: 'The ideas the book is really about: themes, doctrines, technologies, events and processes. They are the core of a non-fiction index. Phrase them as a reader would search for them, not as the text happens to put them.',
  },
  {
    id: 'works',
    label: 'Works and titles',
    desc: 'Books, laws, treaties, films, ships and other named works that are cited or discussed. They are usually set in italics or quotation marks, and often stand under their creator as well.',
  },
  {
    id: 'events',
    label: 'Events',
    desc: 'Wars, battles, councils, expeditions and dated episodes, when the book treats them as topics and not as background.',
  },
  {
    id: 'terms',
    label: 'Technical and specialized terms',
    desc: 'Defined jargon, proper technical names, species, subjects of formulas, ranks and equipment. In a novel with invented systems, take the invented terms that a reader will want to find again, such as classes of airship, titles of nobility and named devices.',
  },
];

export const CROSS_REF_DESC =
  '"See" and "See also" references are not a further category. They point from a term that the index does not use to the one it does ("harmony, see harmony (ἁρμονία)") and serve navigation only.';
