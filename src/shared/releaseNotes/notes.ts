import type { ReleaseNote } from '../update/types.ts';

/** What changed in each version, the newest first. The first entry is the running version. */
export const RELEASE_NOTES: readonly ReleaseNote[] = [
  {
    version: '1.14.2',
    title: 'Quieter margins',
    items: [
      'Comments keep their place when another program rewrites the chapter around them.',
      'The print PDF no longer leaves one line of a paragraph alone at the foot of a page.',
      'The preview of the printed book opens sooner and keeps the page when its window is resized.',
    ],
  },
  {
    version: '1.14.1',
    title: 'Citations on the page',
    items: [
      'Labels of citations in a chapter follow a changed source at once.',
      'A source that lacks a field says which one when it is cited.',
      'Exports name the sources that a book cites but does not have.',
    ],
  },
  {
    version: '1.14.0',
    title: 'Notes and citations',
    items: [
      'Footnotes and endnotes: write them in place, and print them at the foot of the page, after the chapter or at the end of the book.',
      'Cite books, articles, websites and interviews in the format of your field, with a bibliography that makes itself.',
      'Notes and sources are plain text in your chapter files. Earlier versions drop notes when they save a chapter, so update all of your computers.',
    ],
  },
  {
    version: '1.13.0',
    title: 'Cloud sync',
    items: [
      'Keep the same bookshelf on all of your computers through your own Google Drive, encrypted before it leaves your computer.',
      'Two versions of one chapter are shown side by side, and you decide what stays.',
      'Offline mode turns AI features and cloud sync off with one click.',
    ],
  },
  {
    version: '1.12.2',
    title: 'Names in the text',
    items: ['The names of your characters are marked in a chapter as soon as you have written them.'],
  },
  {
    version: '1.12.1',
    title: 'Casts of whole series',
    items: [
      'A series can share one cast among its books, and each book can have people of its own.',
      'Importing a character sheet no longer changes entries that you wrote yourself.',
    ],
  },
  {
    version: '1.12.0',
    title: 'Your characters',
    items: [
      'A screen for the people of your book, with an entry, a role and a portrait for each.',
      'Names are marked in the chapter, and a click shows who that is.',
      'Let an AI service of your choice read the book and draft the entries; you approve every change.',
    ],
  },
  {
    version: '1.11.3',
    title: 'Longer reviews',
    items: [
      'Reviews of long chapters that broke off halfway now keep every finding that had arrived.',
      'The AI Editor remembers which of its findings you have dismissed.',
    ],
  },
  {
    version: '1.11.2',
    title: 'Checks by category',
    items: [
      'Choose which checks the AI Editor makes: grammar, word choice, worn phrases and more.',
      'Applying a suggestion can be undone like any other change.',
    ],
  },
  {
    version: '1.11.1',
    title: 'Clearer messages from AI services',
    items: [
      'An account without credit, a wrong key and an overloaded service are told apart, with what you can do about each.',
      'Rephrasing keeps the italics of the passage where it can.',
    ],
  },
  {
    version: '1.11.0',
    title: 'The AI Editor',
    items: [
      'An AI service of your choice reviews a chapter and shows its findings beside the text.',
      'Nothing in your text changes unless you press Apply.',
    ],
  },
  {
    version: '1.10.4',
    title: 'Smaller e-books',
    items: [
      'Pictures in e-books are made smaller for e-readers, and photos that were kept as PNG become JPEG where that saves space.',
      'The export dialog shows how large the e-book becomes before you save it.',
    ],
  },
  {
    version: '1.10.3',
    title: 'Descriptions of pictures',
    items: [
      'Write a description for each picture, which e-readers read aloud.',
      'Pictures without one are listed before an e-book is exported.',
    ],
  },
  {
    version: '1.10.2',
    title: 'Chapter openings in e-books',
    items: [
      'E-books can begin their chapters with a drop cap, small capitals or both.',
      'The copyright page of an e-book can stand at its end.',
    ],
  },
  {
    version: '1.10.1',
    title: 'A page about the series',
    items: [
      'Every book of a series can list the others on a page of its own, at the front or at the back.',
      'The order of the books on that page follows the series.',
    ],
  },
  {
    version: '1.10.0',
    title: 'E-books',
    items: [
      'Books can be exported as EPUB files for e-readers and shops.',
      'The table of contents, the cover and the copyright page are made from the book’s details.',
    ],
  },
  {
    version: '1.9.5',
    title: 'An index in minutes',
    items: [
      'An AI service can propose the entries of an index; the page numbers come from the printed pages themselves.',
      'Entries that you do not want can be removed one by one.',
    ],
  },
  {
    version: '1.9.4',
    title: 'Your own fonts',
    items: [
      'Add font files, or fonts that are installed on your computer, and set your books in them.',
      'Added fonts belong to the bookshelf and move with it.',
    ],
  },
  {
    version: '1.9.3',
    title: 'Files for printers',
    items: [
      'PDFs can follow the standards PDF/X and PDF/A, which some printers ask for.',
      'Pictures below the resolution that print needs are named before the export.',
    ],
  },
  {
    version: '1.9.2',
    title: 'Margins that follow the thickness',
    items: [
      'The inner margin grows with the number of pages, so that no line disappears in the binding.',
      'Left and right pages can have different page numbers and running heads.',
    ],
  },
  {
    version: '1.9.1',
    title: 'Drop caps and ornaments',
    items: [
      'Chapters can open with a drop cap or with small capitals.',
      'Scene breaks can be printed as asterisks, as an ornament or as white space.',
    ],
  },
  {
    version: '1.9.0',
    title: 'Books ready to print',
    items: [
      'The new print PDF sets your book in justified lines with hyphenation, running heads and page numbers.',
      'Choose among the usual book sizes, or set your own.',
      'Four typefaces for books come with the program.',
    ],
  },
  {
    version: '1.8.14',
    title: 'A bookshelf that stays calm',
    items: [
      'Two hundred books on the shelf no longer slow down the first moments after the start.',
      'The filter of the bookshelf also finds authors.',
    ],
  },
  {
    version: '1.8.13',
    title: 'Covers in any format',
    items: [
      'Covers can be JPEG, PNG, WebP, GIF or BMP files.',
      'A cover that is replaced by another program shows at once.',
    ],
  },
  {
    version: '1.8.12',
    title: 'The archive',
    items: [
      'Books that you are done with can move to the archive, and come back with everything they had.',
      'Archived books stay on your computer as ordinary folders.',
    ],
  },
  {
    version: '1.8.11',
    title: 'Where you left off',
    items: ['The bookshelf leads straight back to the chapter that you wrote in last.'],
  },
  {
    version: '1.8.10',
    title: 'Series on the shelf',
    items: [
      'Books can belong to a series, and the shelf shows them in its order.',
      'The number of a book in its series may be a text, such as "Prequel".',
    ],
  },
  {
    version: '1.8.9',
    title: 'Sync folders',
    items: [
      'Chapters that a sync service has kept on its server only are read when you open them, and named when they cannot be.',
      'Files that another program holds open no longer stop a save for good: the text is kept and written as soon as that works.',
    ],
  },
  {
    version: '1.8.8',
    title: 'What another program changed',
    items: [
      'When another program changes the open chapter, you see its text at once.',
      'If you have typed meanwhile, you see both versions and choose between them.',
    ],
  },
  {
    version: '1.8.7',
    title: 'Guides for AI agents',
    items: [
      'Each bookshelf holds a short guide that tells AI agents how its files are built.',
      'New files that agents write into a book’s folder become chapters.',
    ],
  },
  {
    version: '1.8.6',
    title: 'Keys for another computer',
    items: [
      'API keys can be saved to a file that a passphrase protects, and be restored elsewhere.',
      'The program says so when keys were saved on another computer and cannot be read on this one.',
    ],
  },
  {
    version: '1.8.5',
    title: 'Settings that travel with the bookshelf',
    items: [
      'Each bookshelf keeps its settings and added fonts in a folder beside it. Your settings from earlier versions move there at the first start, and the old file is kept.',
      'What belongs to one computer, such as the place of the window, stays on it.',
    ],
  },
  {
    version: '1.8.4',
    title: 'More than one bookshelf',
    items: [
      'Open another bookshelf from the top of the shelf, and go back to earlier ones from the same menu.',
      'A folder that is no bookshelf yet is explained before it becomes one.',
    ],
  },
  {
    version: '1.8.3',
    title: 'Color schemes',
    items: [
      'Choose among light and dark color schemes, or make one of your own.',
      'The colors change while you try them, and go back if you cancel.',
    ],
  },
  {
    version: '1.8.2',
    title: 'Paragraphs as in a book',
    items: ['Paragraphs can be indented, as in a printed book, or set apart by space.'],
  },
  {
    version: '1.8.1',
    title: 'Chapters in the order you want',
    items: [
      'Chapters and parts can be moved up, down, and from one part to another.',
      'A chapter keeps its text and its comments wherever it goes.',
    ],
  },
  {
    version: '1.8.0',
    title: 'A new bookshelf',
    items: [
      'Your books stand on a shelf with their covers, and the one that you wrote in last comes first.',
      'Each book shows its words, its chapters and when it was last edited.',
    ],
  },
  {
    version: '1.7.3',
    title: 'Pictures that stay sharp',
    items: [
      'Pictures keep the size that they had in their file, whatever width they are shown at.',
      'Every picture of a book can be seen beside its chapters.',
    ],
  },
  {
    version: '1.7.2',
    title: 'Turn and mirror pictures',
    items: [
      'Pictures can be turned by any angle, mirrored, and set beside the text.',
      'Captions stand under their pictures in every export.',
    ],
  },
  {
    version: '1.7.1',
    title: 'Pictures by paste and drop',
    items: [
      'Pictures can be pasted into a chapter or dropped on it from a folder.',
      'Photos from phones stand upright.',
    ],
  },
  {
    version: '1.7.0',
    title: 'Pictures in chapters',
    items: [
      'Put pictures between paragraphs, with a caption and a width of their choice.',
      'They lie in a folder of the book and are linked from its Markdown files.',
    ],
  },
  {
    version: '1.6.3',
    title: 'Smart punctuation',
    items: [
      'Straight quotes and double hyphens become curly quotes and dashes while you type.',
      'The tool that straightens a whole chapter can be undone in one step.',
    ],
  },
  {
    version: '1.6.2',
    title: 'Scene breaks tidied',
    items: [
      'A tool finds lines of asterisks and hashes that were meant as scene breaks, and makes them so.',
      'It works in one chapter or in the whole book.',
    ],
  },
  {
    version: '1.6.1',
    title: 'Find across the book',
    items: [
      'Find and replace works in the open chapter or through all chapters.',
      'Whole words, upper and lower case and regular expressions can be told apart.',
    ],
  },
  {
    version: '1.6.0',
    title: 'Comments',
    items: [
      'Pin comments to passages of a chapter, in the colors of your choice.',
      'Comments can be printed in drafts, and never in the finished book.',
    ],
  },
  {
    version: '1.5.2',
    title: 'Better Word files',
    items: [
      'Lists and quotations keep their levels in exported Word documents.',
      'Comments are written as Word’s own comments.',
    ],
  },
  {
    version: '1.5.1',
    title: 'OpenDocument',
    items: [
      'Books can be exported as OpenDocument texts for LibreOffice and other programs.',
      'Manuscripts can have Letter or A4 pages.',
    ],
  },
  {
    version: '1.5.0',
    title: 'Manuscripts for editors',
    items: [
      'Export a manuscript as a Word document in the usual form, with a title page and page numbers.',
      'Front matter and back matter are exported in their place.',
    ],
  },
  {
    version: '1.4.2',
    title: 'Earlier versions kept',
    items: [
      'Before another program’s text replaces yours, a copy of yours is kept in the book’s folder.',
      'Copies that nobody needs any more are removed after a while.',
    ],
  },
  {
    version: '1.4.1',
    title: 'Safer saving',
    items: [
      'A power cut in the middle of a save leaves the old chapter or the new one, and never half of either.',
      'Closing the program waits until every chapter is written.',
    ],
  },
  {
    version: '1.4.0',
    title: 'Parts and chapters',
    items: [
      'Books can be divided into parts, whose chapters are numbered on or begin anew.',
      'Front matter and back matter have a place of their own.',
    ],
  },
  {
    version: '1.3.2',
    title: 'Numbers and titles',
    items: [
      'Chapters can do without a number or without a title.',
      'The list of chapters shows headings as the book will print them.',
    ],
  },
  {
    version: '1.3.1',
    title: 'Counting words',
    items: [
      'The word count of a chapter and of the whole book follows your typing.',
      'Scene breaks and captions are not counted.',
    ],
  },
  {
    version: '1.3.0',
    title: 'Book details',
    items: [
      'Author, subtitle, publisher, ISBN and the lines of the copyright page are kept with each book.',
      'The copyright page is made from them in every export.',
    ],
  },
  {
    version: '1.2.2',
    title: 'Diary dates',
    items: [
      'A tool makes subheadings of the dates that open the entries of a diary.',
      'Dates are found in the usual ways of writing them.',
    ],
  },
  {
    version: '1.2.1',
    title: 'Smoother typing',
    items: [
      'Long chapters open faster, and typing in them no longer waits for the word count.',
      'Undo keeps its steps while a chapter is being saved.',
    ],
  },
  {
    version: '1.2.0',
    title: 'Import repaired',
    items: [
      'Scene breaks in imported books are no longer escaped twice. Books that were imported before are read correctly, too.',
      'Italic and bold text at the edge of a word is kept when a manuscript is imported.',
    ],
  },
  {
    version: '1.1.1',
    title: 'Faster import',
    items: ['Long manuscripts are imported in a few seconds.', 'A document that cannot be read says why.'],
  },
  {
    version: '1.1.0',
    title: 'Import of manuscripts',
    items: [
      'Word documents and text files become books, divided at their chapter headings.',
      'You see the chapters before the book is made, and can correct them.',
    ],
  },
  {
    version: '1.0.1',
    title: 'First repairs',
    items: [
      'A book’s folder may have accents and other characters in its name.',
      'The window opens where it was closed.',
    ],
  },
  {
    version: '1.0.0',
    title: 'The first version',
    items: [
      'Write your books chapter by chapter, in plain Markdown files that stay yours.',
      'Every change is saved by itself a moment after you stop typing.',
      'Books can be exported as Markdown and as plain text.',
    ],
  },
];
