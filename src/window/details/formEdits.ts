import type { BookDetailsForm } from '../../shared/book/bookDetails/index.ts';

type KeysOf<Value> = {
  [Key in keyof BookDetailsForm]: BookDetailsForm[Key] extends Value ? Key : never;
}[keyof BookDetailsForm];

/** The fields of the form that hold a text. */
type TextKey = Extract<KeysOf<string>, string>;
/** The fields of the form that hold a record. */
type GroupKey = 'rightsStatement' | 'fictionStatement' | 'captionStyle' | 'references';

/** How the tabs change the form that they show. */
export interface FormEdits {
  put(patch: Partial<BookDetailsForm>): void;
  /** Changes parts of the record that the form holds under a key. */
  putIn<Key extends GroupKey>(key: Key, patch: Partial<BookDetailsForm[Key]>): void;
  /** Answers a change handler that takes a control's text into the form. */
  set(key: TextKey): (event: { target: { value: string } }) => void;
}

/** `change` gets the form as it is at that moment and hands the changed one to its keeper. */
export function formEdits(change: (edit: (form: BookDetailsForm) => BookDetailsForm) => void): FormEdits {
  const put: FormEdits['put'] = (patch) => change((form) => ({ ...form, ...patch }));
  return {
    put,
    putIn: (key, patch) => change((form) => ({ ...form, [key]: { ...form[key], ...patch } })),
    set:
      (key) =>
      ({ target }) =>
        put({ [key]: target.value }),
  };
}
