import type { ReactNode } from 'react';
import { clamp } from '../../shared/book/values.ts';
import type { WindowSettings } from '../../shared/settings/types.ts';
import { useApp } from '../app/context.ts';
import { Field, Select } from '../kit/Field.tsx';
import { Icon } from '../kit/Icon.tsx';
import { NumberInput } from '../kit/NumberInput.tsx';
import { Toggle } from '../kit/Toggle.tsx';
import { BookshelfSwitcher } from '../shelf/BookshelfSwitcher.tsx';
import { SchemeCards } from './SchemeCards.tsx';
import { useSettingsCopy } from './settingsContext.ts';
import { settingsFolder } from './settingsFolder.ts';

const NOT_KEPT = 'The changes you made in Settings are not saved yet, and they will not be kept.';

const TEXT_SIZES = [15, 16, 17, 18, 19, 20, 22, 24].map((size) => ({ id: String(size), label: `${size}px` }));
const PAGE_WIDTHS = [
  { id: '620', label: 'Narrow' },
  { id: '720', label: 'Normal' },
  { id: '860', label: 'Wide' },
  { id: '1040', label: 'Extra wide' },
];
const AFTER_PDF = [
  { id: 'ask', label: 'Ask whether to open the folder' },
  { id: 'always', label: 'Always open the folder' },
  { id: 'never', label: 'Don’t open the folder' },
] as const;
const SCENE_BREAKS = [
  { id: 'standard', label: 'Standard: * * *' },
  { id: 'escaped', label: 'Escaped: \\* \\* \\*' },
] as const;
const PARAGRAPHS = [
  { id: 'indented', label: 'Indented (book style)' },
  { id: 'spaced', label: 'Spaced (block style)' },
] as const;

/** The settings of the editor, the exports and the look. */
export function GeneralTab() {
  return (
    <>
      <Basics />
      <div className="group">
        <Switch
          name="smartQuotes"
          label="Smart punctuation while typing"
          hint="Curly quotes, em dashes (--) and ellipses (...). Applies to chapters opened after saving."
        />
        <Switch
          name="showSplash"
          label="Show the startup screen"
          hint="The animated logo with the version, while Marrowleaf starts and checks for updates. It stays five seconds after the check has answered, unless you click Continue. A setting of this computer, for every bookshelf."
        />
      </div>
      <section className="group">
        <h3>Color scheme</h3>
        <SchemeCards />
      </section>
      <Indents />
      <section className="group">
        <h3>Spelling</h3>
        <Switch
          name="spellAsYouType"
          label="Underline misspelled words as you write"
          hint="A moment after you finish a word. Right-click an underlined word for suggestions. Spell check works offline, on this computer only."
        />
      </section>
      <section className="group">
        <h3>AI tools in the chapter editor</h3>
        <Switch
          name="hideAiEditor"
          hides
          label="Show the AI Editor"
          hint="The AI Editor button and its review panel."
        />
        <Switch
          name="hideAiDetection"
          hides
          label="Show AI detection"
          hint="The AI check button, detector choice and last result."
        />
        <Switch name="hideRephrase" hides label="Show Rephrase" hint="The Rephrase button and tone choice." />
      </section>
    </>
  );
}

type SwitchName = {
  [Name in keyof WindowSettings]: WindowSettings[Name] extends boolean ? Name : never;
}[keyof WindowSettings];

interface SwitchProps {
  name: SwitchName;
  /** It is on while the setting is off. */
  hides?: boolean;
  label: ReactNode;
  hint: string;
}

function Switch({ name, hides = false, label, hint }: SwitchProps) {
  const { copy, settings } = useSettingsCopy();
  return (
    <Toggle
      checked={settings[name] !== hides}
      onChange={(isOn) => copy.set({ [name]: isOn !== hides })}
      label={label}
      hint={hint}
    />
  );
}

function Basics() {
  const { bundle, settings: saved } = useApp();
  const { copy, settings, isChanged, discardAndClose } = useSettingsCopy();
  return (
    <div className="form">
      <div className="with-button wide">
        <Field label="Bookshelf folder">
          <input className="input" value={saved.libraryPath} readOnly />
        </Field>
        <BookshelfSwitcher className="btn" note={isChanged ? NOT_KEPT : ''} onBefore={discardAndClose}>
          <Icon name="folder" />
          Change…
        </BookshelfSwitcher>
      </div>
      <p className="caption wide">
        Every book is a sub-folder here, with one Markdown file per chapter. Other programs, such as an AI assistant you
        trust, can read and edit chapters here; Marrowleaf picks up their changes. This bookshelf’s settings (and its
        added fonts) are kept in the folder <code>{settingsFolder(bundle)}</code>.
      </p>
      <div>
        <Field label="Autosave after (seconds)">
          <NumberInput
            min={1}
            max={600}
            value={settings.autosaveSeconds}
            onChange={(seconds) => copy.set({ autosaveSeconds: clamp(seconds || saved.autosaveSeconds, 1, 600) })}
          />
        </Field>
        <p className="caption">Edits are also saved when you switch chapters or leave the book.</p>
      </div>
      <Field label="AI request timeout (seconds)">
        <NumberInput
          min={10}
          max={600}
          value={settings.apiTimeoutSeconds}
          onChange={(seconds) => copy.set({ apiTimeoutSeconds: clamp(seconds || saved.apiTimeoutSeconds, 10, 600) })}
        />
      </Field>
      <Field label="Editor text size">
        <Select
          value={String(settings.editorFontSize)}
          options={TEXT_SIZES}
          onChange={(size) => copy.set({ editorFontSize: Number(size) })}
        />
      </Field>
      <Field label="Page width">
        <Select
          value={String(settings.editorWidth)}
          options={PAGE_WIDTHS}
          onChange={(width) => copy.set({ editorWidth: Number(width) })}
        />
      </Field>
      <Field label="After creating a PDF">
        <Select
          value={settings.pdfRevealAfterExport}
          options={AFTER_PDF}
          onChange={(pdfRevealAfterExport) => copy.set({ pdfRevealAfterExport })}
        />
      </Field>
      <Field label="Scene breaks in DOCX, MD and TXT exports">
        <Select
          value={settings.exportSceneBreaks}
          options={SCENE_BREAKS}
          onChange={(exportSceneBreaks) => copy.set({ exportSceneBreaks })}
        />
      </Field>
      <Field label="Paragraph style">
        <Select
          value={settings.paragraphStyle}
          options={PARAGRAPHS}
          onChange={(paragraphStyle) => copy.set({ paragraphStyle })}
        />
      </Field>
    </div>
  );
}

function Indents() {
  const { copy, settings } = useSettingsCopy();
  const choice = (name: 'indentFirstParagraph' | 'indentAfterBreak', no: string, yes: string) => (
    <Select
      value={settings[name] ? 'yes' : 'no'}
      options={[
        { id: 'no', label: no },
        { id: 'yes', label: yes },
      ]}
      disabled={settings.paragraphStyle === 'spaced'}
      onChange={(id) => copy.set({ [name]: id === 'yes' })}
    />
  );
  return (
    <section className="group">
      <h3>Paragraph indents in the editor</h3>
      <p className="caption">
        These apply to every book when “Indented” paragraphs are used. Printed books usually start a chapter, and the
        text after a scene break, flush left.
      </p>
      <div className="form">
        <Field label="First paragraph of a chapter">{choice('indentFirstParagraph', 'Don’t indent', 'Indent')}</Field>
        <Field label="After a scene break, blank line or page break">
          {choice('indentAfterBreak', 'Don’t indent automatically', 'Indent automatically')}
        </Field>
      </div>
    </section>
  );
}
