import type { PdfOptions } from '../../shared/book/types.ts';
import type { ExportPreview } from '../../shared/export/types.ts';

/** The lines of a book that small pages show. */
export type PreviewBook = Partial<ExportPreview['book']>;

type Group = {
  [Name in keyof PdfOptions]: PdfOptions[Name] extends object | null ? Name : never;
}[keyof PdfOptions];

/** The ways in which the parts of the panel change the options. Each ends in one new record. */
export interface OptionEdits {
  set: (changes: Partial<PdfOptions>) => void;
  setIn: <Name extends Group>(group: Name, changes: Partial<PdfOptions[Name]>) => void;
}

/** Makes a change of the options as they are by then: some changes come minutes after their button was pressed. */
export type ChangeOptions = (change: (now: PdfOptions) => PdfOptions) => void;

export const editsOf = (change: ChangeOptions): OptionEdits => ({
  set: (changes) => change((now) => ({ ...now, ...changes })),
  setIn: (group, changes) => change((now) => ({ ...now, [group]: { ...now[group], ...changes } })),
});

/** What every section of the panel works on. */
export interface SectionProps extends OptionEdits {
  o: PdfOptions;
}
