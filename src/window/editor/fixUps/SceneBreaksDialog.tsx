import type { SceneBreakSummary } from '../../../shared/library/types.ts';
import { countOf } from '../../app/format.ts';
import { ipcInvoke } from '../../app/request.ts';
import { Icon } from '../../kit/Icon.tsx';
import { Spinner } from '../../kit/Spinner.tsx';
import { ChapterTable, Figures, FixUpDialog } from './FixUpDialog.tsx';
import type { FixUp, FixUpProps } from './fixUp.ts';

const STANDARD = '* * *';
const ESCAPED = '\\* \\* \\*';

/** Counts the scene breaks of a book, and those that are nothing but asterisks, and turns the ones into the others. */
export function SceneBreaksDialog(props: FixUpProps) {
  const { bookId } = props;
  return (
    <FixUpDialog {...props} title="Scene breaks" width={620} scan={() => ipcInvoke('book:sceneBreaks:scan', bookId)}>
      {(found, fixUp, isBusy) => (
        <>
          <Figures
            figures={[
              {
                count: found.escaped,
                isWarning: true,
                name: (
                  <>
                    escaped <code>{ESCAPED}</code>
                  </>
                ),
              },
              {
                count: found.standard,
                name: (
                  <>
                    standard <code>{STANDARD}</code>
                  </>
                ),
              },
            ]}
          />
          <p className="message">
            Escaped scene breaks are literal asterisks (often left by other tools or pasted text). They print as plain
            text instead of a proper scene break and are not recognized by the PDF layout.
          </p>
          <ChapterTable
            columns={['Escaped', 'Standard']}
            rows={found.chapters.map(({ id, heading, escaped, standard }) => ({
              id,
              heading,
              counts: [escaped, standard],
            }))}
          />
          {!found.escaped && !found.standard && (
            <div className="banner">
              <Icon name="info" />
              <p>
                No scene breaks were found in this book, so there is nothing to convert. A scene break is a line of its
                own containing <code>{STANDARD}</code> (or <code>{ESCAPED}</code>), with a blank line before it.
              </p>
            </div>
          )}
          <div className="stay row">
            <button
              type="button"
              className="btn main"
              disabled={isBusy || !found.escaped}
              onClick={() => void convert(fixUp, found, bookId, 'toStandard')}
            >
              <Icon name="check" />
              Convert {found.escaped} escaped → standard
            </button>
            <button
              type="button"
              className="btn"
              disabled={isBusy || !found.standard}
              onClick={() => void convert(fixUp, found, bookId, 'toEscaped')}
            >
              Convert {found.standard} standard → escaped
            </button>
            {isBusy && <Spinner />}
          </div>
        </>
      )}
    </FixUpDialog>
  );
}

function convert(
  fixUp: FixUp<SceneBreakSummary>,
  { escaped, standard, chapters }: SceneBreakSummary,
  bookId: string,
  direction: 'toStandard' | 'toEscaped',
): Promise<void> {
  const withEscaped = chapters.filter((chapter) => chapter.escaped).length;
  const question =
    direction === 'toStandard'
      ? {
          title: 'Convert escaped scene breaks?',
          message: `Change ${countOf(escaped, 'escaped scene break')} (${ESCAPED}) into standard scene breaks (${STANDARD}) in ${withEscaped} chapter(s)?`,
          confirmLabel: `Convert ${escaped}`,
        }
      : {
          title: 'Convert to escaped scene breaks?',
          message: `Change ${countOf(standard, 'standard scene break')} (${STANDARD}) into escaped text (${ESCAPED})? In the editor they will appear as plain asterisks instead of a scene-break ornament.`,
          confirmLabel: `Convert ${standard}`,
        };
  return fixUp.convert(question, async () => {
    const done = await ipcInvoke('book:sceneBreaks:convert', bookId, direction);
    return `Converted ${countOf(done.converted, 'scene break')} in ${countOf(done.chapters, 'chapter')}.`;
  });
}
