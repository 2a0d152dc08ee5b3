import {
  type BookDetailsForm,
  CHAPTER_NUMBER_STYLES,
  PART_NUMBER_STYLES,
} from '../../shared/book/bookDetails/index.ts';
import { BOOK_LANGUAGES } from '../../shared/book/languages.ts';
import { idIn } from '../../shared/book/values.ts';
import { Field, Select, TextField } from '../kit/Field.tsx';
import { CoverPicker } from './CoverPicker.tsx';
import type { FormEdits } from './formEdits.ts';
import type { DetailsView } from './openDetails.ts';
import { SeriesField } from './SeriesField.tsx';

interface BookTabProps extends Pick<DetailsView, 'coverRev' | 'series'> {
  bookId: string;
  form: BookDetailsForm;
  edits: FormEdits;
  onChooseSeries: () => void;
  onCoverChanged: () => void;
}

/** What names the book and numbers its chapters, with its cover beside it. */
export function BookTab({ bookId, form, edits, coverRev, series, onChooseSeries, onCoverChanged }: BookTabProps) {
  const { put, set } = edits;
  return (
    <div className="form-and-aside">
      <div className="form">
        <TextField label="Title" wide value={form.title} onChange={set('title')} />
        <TextField
          label="Subtitle"
          wide
          placeholder="e.g. A Silver Lantern Novel"
          value={form.subtitle}
          onChange={set('subtitle')}
        />
        <TextField label="Author name" value={form.author} onChange={set('author')} />
        <TextField label="Publisher" value={form.publisher} onChange={set('publisher')} />
        <SeriesField bookId={bookId} form={form} series={series} onChoose={onChooseSeries} />
        <Field label="Language" wide>
          <Select value={form.language} options={BOOK_LANGUAGES} onChange={(language) => put({ language })} />
        </Field>
        <p className="caption wide">
          The language sets the spelling for spell check and goes into EPUB e-books (hyphenation, read-aloud); stores
          group the books of a series.
        </p>
        <Field label="Chapter numbering">
          <Select
            value={idIn(CHAPTER_NUMBER_STYLES, form.chapterNumberStyle, 'digits')}
            options={CHAPTER_NUMBER_STYLES}
            onChange={(chapterNumberStyle) => put({ chapterNumberStyle })}
          />
        </Field>
        <Field label="Part numbering">
          <Select
            value={idIn(PART_NUMBER_STYLES, form.partNumberStyle, 'digits')}
            options={PART_NUMBER_STYLES}
            onChange={(partNumberStyle) => put({ partNumberStyle })}
          />
        </Field>
      </div>
      <CoverPicker book={{ id: bookId, title: form.title, coverRev }} onChanged={onCoverChanged} />
    </div>
  );
}
