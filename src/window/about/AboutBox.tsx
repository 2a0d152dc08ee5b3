import './about.css';
import { useState } from 'react';
import {
  APP_NAME,
  COMPANY,
  COMPANY_EMAIL,
  COMPANY_URL,
  COMPANY_URL_LABEL,
  COPYRIGHT_NOTICE,
  MANUAL_URL,
} from '../../shared/brand.ts';
import { useApp } from '../app/context.ts';
import { AppLogo } from '../kit/AppLogo.tsx';
import { Icon } from '../kit/Icon.tsx';
import type { IconName } from '../kit/icons.ts';
import { Modal } from '../kit/Modal.tsx';
import { AboutUpdateCheck } from './AboutUpdateCheck.tsx';
import { openAddress } from './LinkedText.tsx';

/** What runs here, who made it, and where its documents are. */
export function AboutBox() {
  const { bundle, openReleaseNotes, openPrivacy, openTerms } = useApp();
  const { version = '', shell = '', engine = '', runtime = '' } = bundle.app ?? {};
  const documents: [icon: IconName, label: string, open: () => void][] = [
    ['external', 'User’s manual', () => openAddress(MANUAL_URL)],
    ['list', 'Release notes', openReleaseNotes],
    ['shield', 'Privacy policy', openPrivacy],
    ['file', 'License terms', openTerms],
  ];
  return (
    <div className="about-box">
      <AppLogo size={72} title={APP_NAME} />
      <h2>{APP_NAME}</h2>
      <p className="muted">Version {version}</p>
      <p>A writing and editing studio for fiction and non-fiction.</p>
      <p className="caption">{COPYRIGHT_NOTICE}</p>
      <div className="row">
        <button type="button" className="link" onClick={() => openAddress(COMPANY_URL)}>
          <Icon name="external" size={14} /> {COMPANY_URL_LABEL}
        </button>
        <button type="button" className="link" onClick={() => openAddress(`mailto:${COMPANY_EMAIL}`)}>
          <Icon name="mail" size={14} /> {COMPANY_EMAIL}
        </button>
      </div>
      <div className="row">
        {documents.map(([icon, label, open]) => (
          <button key={label} type="button" className="btn small" onClick={open}>
            <Icon name={icon} size={14} />
            {label}
          </button>
        ))}
      </div>
      <AboutUpdateCheck />
      <p className="caption">{runtimeOf(runtime, shell, engine)}</p>
      <ThirdPartyNotices />
      <p className="caption">{COMPANY}</p>
    </div>
  );
}

function ThirdPartyNotices() {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button type="button" className="fold" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <Icon name="chevronRight" size={14} />
        Third-party notices
      </button>
      {isOpen && (
        <p className="caption third-party">
          {APP_NAME} {NOTICES}
        </p>
      )}
    </>
  );
}

/** What it runs on. A browser that is nothing but its engine is named once. */
const runtimeOf = (runtime: string, ...browser: string[]): string => {
  const [shell, engine] = browser.map((product) => product.replace('/', ' '));
  const name = (product = '') => product.split(' ')[0];
  return [`Node.js ${runtime}`, shell, name(engine) !== name(shell) && engine].filter(Boolean).join(' · ');
};

const NOTICES =
  'is built with open-source components, each under its own license, among them Node.js, React, Tiptap and ProseMirror, PDFKit, pdf-lib, PDF.js, fontkit, HarfBuzz, linebreak, bidi-js, sharp with libvips, nsbmp, markdown-it, htmlparser2, saxes, js-yaml, yauzl, yazl, undici, the Anthropic SDK, koffi, keyring-rs, chokidar and nspell. PDFs can embed EB Garamond, Crimson Pro, Libre Baskerville and Literata, which are under the SIL Open Font License 1.1. English words are hyphenated by the patterns of the TeX hyphenation project and checked with the dictionaries of the SCOWL project. Citations are formatted by citeproc-js, © Frank Bennett, under the Common Public Attribution License 1.0; its source code is published at https://github.com/Juris-M/citeproc-js. The citation styles and locales come from the Citation Style Language project, under CC BY-SA 3.0. All trademarks belong to their respective owners.';

export const AboutDialog = ({ onClose }: { onClose: () => void }) => (
  <Modal
    aria-label={`About ${APP_NAME}`}
    width={460}
    onClose={onClose}
    footer={
      <button type="button" className="btn main" data-autofocus onClick={onClose}>
        Close
      </button>
    }
  >
    <AboutBox />
  </Modal>
);
