const LONG_FORM = { year: 'numeric', month: 'long', day: 'numeric' } as const;
const HAS_OTHER_LETTERS = /(?!\p{Script=Latin})\p{L}/u;

/**
 * The day that a draft is printed, in the computer's long form. Print fonts need not have letters other than Latin ones:
 * where that form has some, it is the one of the book's language, or else English.
 */
export function draftDate(language: string | undefined, day = new Date()): string {
  const forms = [undefined, language, 'en'].map((locale) => day.toLocaleDateString(locale, LONG_FORM));
  return forms.find((form) => !HAS_OTHER_LETTERS.test(form))!;
}
