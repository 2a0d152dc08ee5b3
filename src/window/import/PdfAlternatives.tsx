import { useEffect, useState } from 'react';
import { pdfChatPrompt } from '../../shared/import/pdfConversion.ts';
import { fileNameOf } from '../app/format.ts';
import { Icon } from '../kit/Icon.tsx';
import { usePdfAiConversion } from './usePdfAiConversion.ts';

interface PdfAlternativesProps {
  file: string;
  /** Some of its pages are pictures of pages. */
  scanned: boolean;
  onConvert: () => void;
}

const COPIED_MS = 1800;

/** Other ways from a PDF to a text that can be imported. */
export function PdfAlternatives({ file, scanned, onConvert }: PdfAlternativesProps) {
  const { isAllowed, providers } = usePdfAiConversion();
  return (
    <div className="ways">
      {scanned && (
        <section>
          <h3>Add the text with text recognition (OCR), then import again</h3>
          <p>
            Open the PDF in a PDF editor that recognizes text, such as Adobe Acrobat (Scan & OCR → Recognize text),
            ABBYY FineReader, or the free PDF24 Creator (its OCR tool). Save the PDF it makes, and import that file.
            Check the text afterwards: recognition makes mistakes, more so with old or faint print.
          </p>
        </section>
      )}
      {isAllowed && (
        <section>
          <h3>Convert it with AI</h3>
          {providers.length > 0 ? (
            <>
              <p>
                Marrowleaf can send the PDF to {providers.map(({ name }) => name).join(' or ')} with your API key, in
                the background, and save what comes back as a file you can import. AI reads scanned pages too. It uses
                many tokens.
              </p>
              <button type="button" className="btn" onClick={onConvert}>
                Convert with AI…
              </button>
            </>
          ) : (
            <p>
              With an API key for Anthropic (Claude), OpenAI (ChatGPT) or Google (Gemini) in Settings → AI, Marrowleaf
              can have AI convert the PDF for you, in the background.
            </p>
          )}
          <p>
            Or use an AI chat service yourself, such as ChatGPT, Claude or Gemini: upload the PDF with the prompt below,
            save its replies in order as one <code>.md</code> file, and import that file. Results depend on the AI
            model; check the text afterwards.
          </p>
          <CopyPrompt file={file} />
        </section>
      )}
    </div>
  );
}

function CopyPrompt({ file }: { file: string }) {
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  const copy = () =>
    navigator.clipboard.writeText(pdfChatPrompt(fileNameOf(file))).then(
      () => setCopied(true),
      () => {},
    );
  return (
    <button type="button" className="btn" onClick={copy}>
      <Icon name={isCopied ? 'check' : 'copy'} />
      {isCopied ? 'Copied' : 'Copy the prompt'}
    </button>
  );
}
