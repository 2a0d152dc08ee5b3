import { normalizeCaptionStyle } from '../captions.ts';
import {
  activeContributors,
  activeIsbns,
  COPYRIGHT_HOLDERS,
  DEFAULT_FICTION_STATEMENT,
  DEFAULT_RIGHTS_STATEMENT,
} from '../copyright.ts';
import { bookLanguage } from '../languages.ts';
import { PCN_MODES } from '../pcn.ts';
import { cleanReferences } from '../references/index.ts';
import type { ContributorEntry, IsbnEntry, Manifest } from '../types.ts';
import { clamp, idIn, isRecord, isSet, numberOr, setText, textOf, withLineFeeds } from '../values.ts';
import type { BookDetailsForm, DetailKey, FlatDetails } from './fields.ts';

/** The form for a book as its record is now. */
export function formFromManifest(m: Manifest): BookDetailsForm {
  return {
    title: setText(m.title),
    subtitle: setText(m.subtitle),
    author: setText(m.author),
    publisher: setText(m.publisher),
    series: setText(m.series),
    seriesNumber: setText(m.seriesNumber),
    language: bookLanguage(m),
    chapterNumberStyle: setText(m.chapterNumberStyle),
    partNumberStyle: setText(m.partNumberStyle),
    copyrightShowTitle: m.copyrightShowTitle !== false,
    copyrightShowSubtitle: m.copyrightShowSubtitle !== false,
    copyrightShowEdition: m.copyrightShowEdition !== false,
    copyrightShowLine: m.copyrightShowLine !== false,
    copyrightHolder: setText(m.copyrightHolder, 'author'),
    copyrightHolderCustom: setText(m.copyrightHolderCustom),
    copyrightYear: setText(m.copyrightYear),
    rightsStatement: {
      enabled: m.rightsStatement?.enabled !== false,
      text: setText(m.rightsStatement?.text, DEFAULT_RIGHTS_STATEMENT),
    },
    fictionStatement: {
      enabled: isSet(m.fictionStatement?.enabled),
      text: setText(m.fictionStatement?.text, DEFAULT_FICTION_STATEMENT),
    },
    edition: setText(m.edition),
    lccn: setText(m.lccn),
    contributors: activeContributors(m).map((row) => ({ ...row })),
    isbns: activeIsbns(m).map((row) => ({ ...row })),
    copyrightMisc: setText(m.copyrightMisc),
    marrowleafStatement: m.marrowleafStatement !== false,
    pcnEnabled: m.pcnEnabled !== false,
    pcnMode: setText(m.pcnMode, 'date'),
    pcnLast: setText(m.pcnLast),
    pcnPrefix: setText(m.pcnPrefix),
    pcnNext: m.pcnNext ?? 1,
    pcnPad: m.pcnPad ?? 4,
    pcnFixed: setText(m.pcnFixed),
    pcnReuse: isSet(m.pcnReuse),
    captionStyle: normalizeCaptionStyle(m.captionStyle),
    references: cleanReferences(m.references),
  };
}

type Unchecked<Row> = { readonly [key in keyof Row]?: unknown };

const trimmed = (value: unknown): string => textOf(value).trim();
/** A statement in its standard wording is saved as the empty text, so that a new wording reaches every book. */
const ownWording = (text: string, standard: string): string => (trimmed(text) === standard ? '' : trimmed(text));

/** A row of the form, or one that another program sent, as it is stored. */
export const savedContributor = ({ role, custom, name }: Unchecked<ContributorEntry>): ContributorEntry => ({
  role: setText(role, 'contributor'),
  custom: trimmed(custom),
  name: trimmed(name),
});
export const savedIsbn = ({ type, custom, value }: Unchecked<IsbnEntry>): IsbnEntry => ({
  type: setText(type),
  custom: trimmed(custom),
  value: trimmed(value),
});

/** The saved value of every detail. Forms that would save the same give the same details. */
export function detailsFromForm(form: BookDetailsForm): FlatDetails {
  const series = trimmed(form.series);
  const caption = normalizeCaptionStyle(form.captionStyle);
  const references = Object.entries(cleanReferences(form.references)).map(([key, value]) => [
    `references.${key}`,
    value,
  ]);
  return {
    title: trimmed(form.title),
    subtitle: trimmed(form.subtitle),
    author: trimmed(form.author),
    publisher: trimmed(form.publisher),
    series,
    seriesNumber: series && trimmed(form.seriesNumber),
    language: bookLanguage(form),
    chapterNumberStyle: trimmed(form.chapterNumberStyle),
    partNumberStyle: trimmed(form.partNumberStyle),
    copyrightShowTitle: isSet(form.copyrightShowTitle),
    copyrightShowSubtitle: isSet(form.copyrightShowSubtitle),
    copyrightShowLine: isSet(form.copyrightShowLine),
    copyrightHolder: idIn(COPYRIGHT_HOLDERS, form.copyrightHolder, 'author'),
    copyrightYear: trimmed(form.copyrightYear),
    copyrightHolderCustom: trimmed(form.copyrightHolderCustom),
    'rightsStatement.enabled': isSet(form.rightsStatement.enabled),
    'rightsStatement.text': ownWording(form.rightsStatement.text, DEFAULT_RIGHTS_STATEMENT),
    edition: trimmed(form.edition),
    lccn: trimmed(form.lccn),
    copyrightShowEdition: isSet(form.copyrightShowEdition),
    contributors: form.contributors.map(savedContributor).filter(({ name }) => name),
    isbns: form.isbns.map(savedIsbn).filter(({ value }) => value),
    'fictionStatement.enabled': isSet(form.fictionStatement.enabled),
    'fictionStatement.text': ownWording(form.fictionStatement.text, DEFAULT_FICTION_STATEMENT),
    copyrightMisc: withLineFeeds(textOf(form.copyrightMisc)).trim(),
    marrowleafStatement: isSet(form.marrowleafStatement),
    pcnEnabled: isSet(form.pcnEnabled),
    pcnMode: PCN_MODES.find((mode) => mode === form.pcnMode) ?? 'date',
    pcnLast: form.pcnMode === 'date' ? trimmed(form.pcnLast).toUpperCase() : trimmed(form.pcnLast),
    pcnPrefix: textOf(form.pcnPrefix),
    pcnNext: Math.max(0, Math.floor(numberOr(form.pcnNext, 0))),
    pcnPad: clamp(numberOr(form.pcnPad, 0), 0, 12),
    pcnFixed: trimmed(form.pcnFixed),
    pcnReuse: isSet(form.pcnReuse),
    'captionStyle.font': caption.font,
    'captionStyle.size': caption.size,
    'captionStyle.style': caption.style,
    'captionStyle.align': caption.align,
    ...(Object.fromEntries(references) as Pick<FlatDetails, Extract<DetailKey, `references.${string}`>>),
  };
}

/** The value that a form holds for a detail, as it was typed. */
export const detailOf = (form: object, key: string): unknown =>
  key.split('.').reduce<unknown>((value, part) => (isRecord(value) ? value[part] : undefined), form);

/** A form with one detail changed; the records that the old form holds stay as they are. */
export function withDetail(form: BookDetailsForm, key: DetailKey, value: unknown): BookDetailsForm {
  const [head = '', part] = key.split('.');
  return { ...form, [head]: part ? { ...(detailOf(form, head) as object), [part]: value } : value };
}
