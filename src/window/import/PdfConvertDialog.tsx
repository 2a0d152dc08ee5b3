import './import.css';
import { useState } from 'react';
import { PDF_PART_PAGES, pdfTokenEstimate } from '../../shared/import/pdfConversion.ts';
import { useApp } from '../app/context.ts';
import { fileNameOf, formatCount } from '../app/format.ts';
import { ipcInvoke, messageOf } from '../app/request.ts';
import { Field, Select } from '../kit/Field.tsx';
import { Icon } from '../kit/Icon.tsx';
import { Modal } from '../kit/Modal.tsx';
import { Spinner } from '../kit/Spinner.tsx';
import { useToast } from '../kit/toast.ts';
import { useWhileShown } from '../kit/useWhileShown.ts';
import { usePdfAiConversion } from './usePdfAiConversion.ts';

interface PdfConvertDialogProps {
  file: string;
  pages: number;
  onClose: () => void;
  onStarted: () => void;
}

const NOTICE_MS = 9000;

/** Has an AI service read a PDF, once the writer knows what that takes. */
export function PdfConvertDialog({ file, pages, onClose, onStarted }: PdfConvertDialogProps) {
  const { bundle, settings } = useApp();
  const { providers } = usePdfAiConversion();
  const toast = useToast();
  const [chosen, setChosen] = useState(settings.defaultProvider);
  const [isStarting, setStarting] = useState(false);
  const [error, setError] = useState('');
  const provider = providers.find(({ id }) => id === chosen) ?? providers[0];
  const name = provider?.name ?? 'AI';
  const model = provider ? provider.model || bundle.providers[provider.id].fallbackModel : '';

  const finish = useWhileShown(onStarted);
  const start = async () => {
    if (!provider) return;
    setStarting(true);
    setError('');
    try {
      await ipcInvoke('pdfconvert:start', file, provider.id, model);
      toast(
        `Converting “${fileNameOf(file)}” with ${name} in the background. Marrowleaf will tell you when it’s ready.`,
        { timeout: NOTICE_MS },
      );
      finish();
    } catch (failure) {
      setError(messageOf(failure));
      setStarting(false);
    }
  };

  return (
    <Modal
      title="Convert the PDF with AI"
      width={580}
      dirty={false}
      closeOnOverlay={false}
      onClose={onClose}
      footer={
        <>
          <button type="button" className="btn" onClick={onClose}>
            Cancel
          </button>
          <button type="button" className="btn main" disabled={isStarting || !provider} onClick={start}>
            {isStarting && <Spinner />}
            Convert with {name}
          </button>
        </>
      }
    >
      <div className="flow">
        <p className="message">
          Marrowleaf sends “{fileNameOf(file)}” ({formatCount(pages)} pages) to the AI service, {PDF_PART_PAGES} pages
          at a time, and saves the text that comes back as a Markdown (.md) file next to the PDF. You can keep working
          meanwhile; Marrowleaf tells you when the file is ready, and you can then import it.
        </p>
        {providers.length > 1 && (
          <Field label="AI service">
            <Select
              value={provider!.id}
              options={providers.map(({ id, name: label }) => ({ id, label }))}
              onChange={setChosen}
            />
          </Field>
        )}
        <p className="small muted">
          Model: {model} (the one set for {name} in Settings → AI). Results vary with the model: a more capable model
          reads layout, italics and scanned pages better, and costs more.
        </p>
        <div className="banner warn">
          <Icon name="alert" />
          <div>
            <p>
              <b>This is an expensive use of AI.</b> For {formatCount(pages)} pages, expect {pdfTokenEstimate(pages)}.
              That can use up the credit on your API account quickly. Your provider bills it at its own prices.
            </p>
          </div>
        </div>
        <p className="small muted">
          The PDF goes to {name} with your API key, as for every AI feature: see the privacy policy.
        </p>
        <p className="error" role="alert">
          {error}
        </p>
      </div>
    </Modal>
  );
}
