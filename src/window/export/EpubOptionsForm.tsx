import type { ReactNode } from 'react';
import {
  CHAPTER_OPENINGS,
  EPUB_PICTURE_SIZES,
  EPUB_SCENE_BREAKS,
  languageLabel,
  undescribedPictures,
} from '../../shared/book/epubOptions.ts';
import type { EpubOptions } from '../../shared/book/types.ts';
import type { EpubSize, ExportPictures, ExportPreview } from '../../shared/export/types.ts';
import { formatBytes } from '../app/format.ts';
import { Check } from '../kit/Check.tsx';
import { Field, Select } from '../kit/Field.tsx';
import { Icon } from '../kit/Icon.tsx';
import { PdfSection } from '../kit/PdfSection.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { BannerCheckbox } from './BannerCheckbox.tsx';
import { DependentCheckbox } from './DependentCheckbox.tsx';
import { pictureCaptionsSummary } from './descriptions.ts';
import { EpubSample } from './EpubSample.tsx';

interface EpubOptionsFormProps {
  value: EpubOptions;
  onChange: (options: EpubOptions) => void;
  preview: ExportPreview;
  /** None while they are loaded. */
  pics: ExportPictures | undefined;
  /** None while it is worked out. */
  size: EpubSize | undefined;
  onDescribe: () => void;
  pcnEnabled?: boolean;
  copyrightEditor?: ReactNode;
  /** Further choices, before what there is to know. */
  children?: ReactNode;
}

/** The options of a book's e-book. */
export function EpubOptionsForm(props: EpubOptionsFormProps) {
  const { value, onChange, preview, pics, size, onDescribe, copyrightEditor, children } = props;
  const set = (changes: Partial<EpubOptions>) => onChange({ ...value, ...changes });
  return (
    <>
      <PageChoices {...props} set={set} />
      {copyrightEditor && (
        <PdfSection title="Copyright page" defaultOpen={false}>
          {copyrightEditor}
        </PdfSection>
      )}
      <div className="form-and-aside">
        <div className="form">
          <Field label="Chapter openings" wide>
            <Select value={value.opening} options={CHAPTER_OPENINGS} onChange={(opening) => set({ opening })} />
          </Field>
          <Field label="Scene breaks" wide>
            <Select
              value={value.sceneBreak}
              options={EPUB_SCENE_BREAKS}
              onChange={(sceneBreak) => set({ sceneBreak })}
            />
          </Field>
          <Field label="Pictures" wide>
            <Select value={value.pictures} options={EPUB_PICTURE_SIZES} onChange={(pictures) => set({ pictures })} />
          </Field>
        </div>
        <EpubSample opening={value.opening} sceneBreak={value.sceneBreak} />
      </div>
      <SizeLine size={size} />
      {pics && <DescribedLine pics={pics} onDescribe={onDescribe} />}
      {children}
      <div className="caption">
        <p>
          Language: {languageLabel(preview.language)}
          {preview.series
            ? ` · Series: ${preview.series}. You can change these in Book details.`
            : '. You can change it, and add a series, in Book details.'}
        </p>
        <p>
          Kindle: upload the .epub to KDP as your manuscript (KDP uses the cover you upload there). Fonts and text size
          are left to the reader’s settings; the print index and notes are not included.
        </p>
      </div>
    </>
  );
}

interface PageChoicesProps extends Pick<EpubOptionsFormProps, 'value' | 'preview' | 'pcnEnabled'> {
  set: (changes: Partial<EpubOptions>) => void;
}

/** What pages the e-book has besides its chapters, and what stands on them. */
function PageChoices({ value, preview, pcnEnabled = false, set }: PageChoicesProps) {
  const { book, series, ebookIsbns, hasCover, hasCopyright } = preview;
  const shown = (text: string) => text && <i className="muted"> ({text})</i>;
  return (
    <div className="stack">
      <Check checked={value.titlePage} onChange={(titlePage) => set({ titlePage })}>
        Include title page
      </Check>
      <DependentCheckbox
        on={value.titlePage}
        has={book.subtitle !== ''}
        none="This book has no subtitle (Book details)"
        checked={value.titleSubtitle}
        onChange={(titleSubtitle) => set({ titleSubtitle })}
      >
        Show the subtitle{shown(book.subtitle)}
      </DependentCheckbox>
      <DependentCheckbox
        on={value.titlePage}
        has={series !== ''}
        none="This book is not in a series (Book details)"
        checked={value.titleSeries}
        onChange={(titleSeries) => set({ titleSeries })}
      >
        Show the series{shown(series)}
      </DependentCheckbox>
      <DependentCheckbox
        on={value.titlePage}
        has={book.publisher !== ''}
        none="This book has no publisher (Book details)"
        checked={value.titlePublisher}
        onChange={(titlePublisher) => set({ titlePublisher })}
      >
        Show the publisher{shown(book.publisher)}
      </DependentCheckbox>
      <DependentCheckbox
        on={value.titlePage}
        has={ebookIsbns.length > 0}
        none="This book has no e-book ISBN (Book details → Copyright page)"
        checked={value.titleIsbn}
        onChange={(titleIsbn) => set({ titleIsbn })}
      >
        Show the e-book ISBN{shown(ebookIsbns.join('; '))}
      </DependentCheckbox>
      <DependentCheckbox
        on={value.titlePage}
        has={pcnEnabled}
        none="The Publisher Control Number is off for this book (Copyright page)"
        checked={value.pcnOnTitlePage}
        onChange={(pcnOnTitlePage) => set({ pcnOnTitlePage })}
      >
        Show the Publisher Control Number on the title page{shown('it stays on the copyright page too')}
      </DependentCheckbox>
      <BannerCheckbox titlePage={value.titlePage} value={value.banner} onChange={(banner) => set({ banner })} />
      <Check
        checked={value.cover && hasCover}
        disabled={!hasCover}
        title={hasCover ? undefined : 'Add a cover picture in Book details'}
        onChange={(cover) => set({ cover })}
      >
        Include the cover picture{!hasCover && ' (this book has none)'}
      </Check>
      <Check checked={value.contentsPage} onChange={(contentsPage) => set({ contentsPage })}>
        Include a contents page{shown('the reader’s own table of contents is always there')}
      </Check>
      <Check checked={value.tocSubheadings} onChange={(tocSubheadings) => set({ tocSubheadings })}>
        List subheadings under their chapters in the contents{shown('such as diary dates')}
      </Check>
      <Check
        checked={value.copyrightAtEnd && hasCopyright}
        disabled={!hasCopyright}
        title={hasCopyright ? undefined : 'This book has no copyright page'}
        onChange={(copyrightAtEnd) => set({ copyrightAtEnd })}
      >
        Put the copyright page at the end
        {shown('store previews such as Amazon’s Look Inside then show more of the story')}
      </Check>
    </div>
  );
}

function SizeLine({ size }: Pick<EpubOptionsFormProps, 'size'>) {
  if (!size)
    return (
      <p className="row muted" role="status">
        <Spinner /> Working out the file size…
      </p>
    );
  const saved = size.originalPictureBytes - size.pictureBytes;
  return (
    <p role="status">
      E-book file: about <b>{formatBytes(size.bytes)}</b>.
      {saved > 0 && ` Resizing the pictures saved ${formatBytes(saved)}.`}{' '}
      <span className="muted">
        Smaller files download faster, and Amazon charges a delivery fee per megabyte at the 70% royalty.
      </span>
    </p>
  );
}

function DescribedLine({ pics, onDescribe }: { pics: ExportPictures; onDescribe: () => void }) {
  const found = pics.pictures.filter((picture) => picture.found);
  if (found.length === 0) return null;
  const undescribed = undescribedPictures(found, pics.descriptions).length;
  return (
    <div className={undescribed ? 'banner warn' : 'banner'}>
      <Icon name={undescribed ? 'alert' : 'image'} />
      <p>{pictureCaptionsSummary(undescribed, found.length)}</p>
      <button type="button" className="btn" onClick={onDescribe}>
        {undescribed ? 'Describe pictures…' : 'Edit descriptions…'}
      </button>
    </div>
  );
}
