import { PDF_PROVIDERS } from '../../shared/import/pdfConversion.ts';
import { aiAllowed } from '../../shared/offline.ts';
import { providerChoices } from '../ai/providerChoices.ts';
import { useApp } from '../app/context.ts';

/** Whether and by whom PDFs can be read for the writer. */
export function usePdfAiConversion() {
  const { bundle } = useApp();
  const isAllowed = aiAllowed(bundle.settings.offlineMode);
  const ready = providerChoices(bundle).filter(({ id, ready }) => ready && PDF_PROVIDERS.includes(id));
  const nameOf = (provider: string): string =>
    Object.entries(bundle.providers).find(([id]) => id === provider)?.[1].name ?? provider;
  return { isAllowed, providers: isAllowed ? ready : [], nameOf };
}
