import { useCallback, useEffect, useState } from 'react';
import type { FontChoice, FontStyleKey, InstalledFont } from '../../shared/pdf/types.ts';
import { useApp } from '../app/context.ts';
import { ipcInvoke, messageOf } from '../app/request.ts';
import { useDialogs } from '../kit/dialogService.ts';
import { Icon } from '../kit/Icon.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { useToast } from '../kit/toast.ts';
import { useBookFont } from '../pdf/useBookFont.ts';
import { fontsFolder } from './settingsFolder.ts';

const STYLES: Record<FontStyleKey, string> = { R: 'regular', I: 'italic', B: 'bold', BI: 'bold italic' };
const stylesText = (styles: readonly FontStyleKey[] = []) => styles.map((style) => STYLES[style]).join(', ');

/** A custom font's name without what the lists of fonts add to it. */
const bareLabel = ({ label }: FontChoice): string => label.replace(/ \(custom\)$/, '');

/** The writer's own fonts for the print PDF. Each change is made at once; the dialog's Save has no part in it. */
export function FontsTab() {
  const { bundle } = useApp();
  const toast = useToast();
  const [fonts, setFonts] = useState<FontChoice[]>();
  const [installed, setInstalled] = useState<InstalledFont[]>();
  const [isLooking, setIsLooking] = useState(false);
  /** What is being added: font files, or one installed family. */
  const [adding, setAdding] = useState<'files' | { family: string }>();

  const fail = useCallback((error: unknown) => toast(messageOf(error), { kind: 'error' }), [toast]);
  const load = useCallback(() => ipcInvoke('fonts:list').then(setFonts, fail), [fail]);
  useEffect(() => void load(), [load]);

  const add = async (what: NonNullable<typeof adding>, run: () => Promise<void>) => {
    setAdding(what);
    await run().catch(fail);
    await load();
    setAdding(undefined);
  };
  const addFiles = () =>
    add('files', async () => {
      const result = await ipcInvoke('fonts:addFiles');
      if (result.canceled) return;
      if (result.added.length) toast(`Added ${result.added.join(', ')}.`, { kind: 'success' });
      if (result.skipped.length) toast(`Skipped: ${result.skipped.join('; ')}`, { kind: 'error' });
    });
  const addInstalled = (family: string) =>
    add({ family }, async () => {
      const { label } = await ipcInvoke('fonts:addInstalled', family);
      toast(`Added ${label}.`, { kind: 'success' });
    });
  const look = async () => {
    setIsLooking(true);
    await ipcInvoke('fonts:installed').then(setInstalled, fail);
    setIsLooking(false);
  };

  const own = fonts?.filter(({ custom }) => custom);
  return (
    <>
      <p>
        Fonts added here can be chosen as the body or display font for PDF export. They are copied into this bookshelf’s
        settings folder (<code>{fontsFolder(bundle)}</code>), and go to your other computers with the bookshelf when
        cloud sync is on. Only add fonts whose license allows embedding in PDFs.
      </p>
      <div className="row">
        <button type="button" className="btn" disabled={adding !== undefined} onClick={() => void addFiles()}>
          {adding === 'files' ? <Spinner /> : <Icon name="upload" />}
          Add font files (.ttf, .otf)…
        </button>
        <button type="button" className="btn" disabled={isLooking} onClick={() => void look()}>
          {isLooking ? <Spinner /> : <Icon name="search" />}
          Choose from installed fonts…
        </button>
      </div>
      <section className="group" aria-label="Custom fonts">
        <h3>Custom fonts</h3>
        {!own && <Spinner />}
        {own?.length === 0 && (
          <p className="caption">
            No custom fonts yet. The four bundled fonts and common Windows fonts are always available.
          </p>
        )}
        {own?.map((font) => (
          <CustomFont key={font.id} font={font} onChanged={load} onFailed={fail} />
        ))}
      </section>
      {installed && (
        <InstalledFonts
          installed={installed}
          added={new Set(own?.map(bareLabel))}
          adding={adding}
          onAdd={(family) => void addInstalled(family)}
        />
      )}
    </>
  );
}

interface CustomFontProps {
  font: FontChoice;
  onChanged: () => Promise<unknown>;
  onFailed: (error: unknown) => void;
}

function CustomFont({ font, onChanged, onFailed }: CustomFontProps) {
  const dialogs = useDialogs();
  const label = bareLabel(font);
  const remove = async () => {
    const isSure = await dialogs.confirm({
      title: 'Remove font?',
      message: `Remove “${label}”? Books that use it will fall back to EB Garamond.`,
      confirmLabel: 'Remove',
      danger: true,
    });
    if (!isSure) return;
    await ipcInvoke('fonts:remove', font.id).catch(onFailed);
    await onChanged();
  };
  const missing = font.available ? '' : ' · files missing';
  return (
    <div className="row own-font">
      <FontSample id={font.id} label={`${label} · styles: ${stylesText(font.styles)}${missing}`} />
      <button
        type="button"
        className="icon-btn"
        title="Remove"
        aria-label={`Remove ${label}`}
        onClick={() => void remove()}
      >
        <Icon name="trash" />
      </button>
    </div>
  );
}

/** A font in its own letters. */
function FontSample({ id, label }: { id: string; label: string }) {
  const fontFamily = useBookFont(id);
  return (
    <div>
      <p className="font-sample" style={{ fontFamily }}>
        The quick brown fox jumps over the lazy dog. <em>“Italic sample — 1234”</em>
      </p>
      <p className="caption">{label}</p>
    </div>
  );
}

const MOST_LISTED = 200;

interface InstalledFontsProps {
  installed: readonly InstalledFont[];
  added: ReadonlySet<string>;
  adding: 'files' | { family: string } | undefined;
  onAdd: (family: string) => void;
}

function InstalledFonts({ installed, added, adding, onAdd }: InstalledFontsProps) {
  const [filter, setFilter] = useState('');
  const wanted = filter.trim().toLowerCase();
  const found = installed.filter(({ family }) => family.toLowerCase().includes(wanted)).slice(0, MOST_LISTED);
  const now = typeof adding === 'object' ? adding.family : undefined;
  return (
    <section className="group" aria-label="Installed fonts">
      <h3>
        Installed fonts <span className="caption">{installed.length} families</span>
      </h3>
      <input
        className="input"
        type="search"
        aria-label="Filter"
        placeholder="Filter, e.g. Garamond"
        value={filter}
        onChange={({ target }) => setFilter(target.value)}
      />
      <ul className="installed-fonts">
        {found.map(({ family, styles }) => (
          <li key={family} className="row">
            <span>
              {family} <span className="caption">{stylesText(styles)}</span>
            </span>
            {added.has(family) ? (
              <span className="caption">
                <Icon name="check" /> added
              </span>
            ) : (
              <button
                type="button"
                className="btn small"
                aria-label={`Add ${family}`}
                disabled={adding !== undefined}
                onClick={() => onAdd(family)}
              >
                {now === family && <Spinner />}
                Add
              </button>
            )}
          </li>
        ))}
      </ul>
    </section>
  );
}
