import type { PdfIndexOptions, PdfOptions } from '../../../shared/book/types.ts';
import type { ExportPreview } from '../../../shared/export/types.ts';
import { type ipcInvoke, messageOf } from '../../app/request.ts';
import type { DialogService } from '../../kit/dialogService.ts';
import type { Toast } from '../../kit/toast.ts';

const LONG_NOTICE = 12_000;

/** A book's index as the Export dialog knows it. */
export type IndexSummary = NonNullable<ExportPreview['index']>;

interface GenerationTools {
  bookId: string;
  index: IndexSummary | null;
  setIndex: (index: IndexSummary | null) => void;
  /** Changes the options of the index. */
  put: (changes: Partial<PdfIndexOptions>) => void;
  request: typeof ipcInvoke;
  dialogs: Pick<DialogService, 'confirm'>;
  toast: Toast;
  showProgress: (progress: { fraction: number; message: string } | undefined) => void;
}

/** Has an AI propose the index of a book. The main process keeps the result, also when the dialog has closed by then. */
export async function startIndexGeneration(
  pdf: PdfOptions,
  { provider, model }: { provider: string; model: string },
  { bookId, index, setIndex, put, request, dialogs, toast, showProgress }: GenerationTools,
): Promise<void> {
  const isMeant =
    !index?.entries ||
    (await dialogs.confirm({
      title: 'Replace the current index?',
      message: `The book already has an index with ${index.entries} entries. Generating again replaces it.`,
      confirmLabel: 'Generate again',
    }));
  if (!isMeant) return;
  showProgress({ fraction: 0, message: 'Starting…' });
  try {
    const { categories, crossRefs, enabled } = pdf.index;
    const answer = await request('index:generate', bookId, { provider, model, categories, crossRefs, pdf });
    if (answer.ok) {
      const { warnings, partsCut, ...made } = answer;
      setIndex(made);
      const lost = warnings.length ? ` ${warnings.length} part(s) returned nothing.` : '';
      const cut = partsCut ? ` The answer for ${partsCut} part(s) was cut short: entries may be missing.` : '';
      toast(`Index generated with ${made.entries} entries.${lost}${cut}`, {
        kind: 'success',
        ...(cut && { timeout: LONG_NOTICE }),
      });
      if (!enabled) put({ enabled: true });
    } else if (answer.error.kind !== 'cancelled') {
      const title = answer.error.kind === 'quota' ? 'Out of credits / over budget' : 'Index generation failed';
      toast(answer.error.message, { kind: 'error', title });
    }
  } catch (error) {
    toast(messageOf(error), { kind: 'error' });
  } finally {
    showProgress(undefined);
  }
}
