import { APP_NAME, COMPANY } from '../../shared/brand.ts';
import { LegalDialog } from './LegalDialog.tsx';
import { TERMS_EFFECTIVE, TERMS_SECTIONS } from './terms.ts';

export const TermsDialog = ({ onClose }: { onClose: () => void }) => (
  <LegalDialog
    title="License terms"
    about={`${APP_NAME} · ${COMPANY} · Effective ${TERMS_EFFECTIVE}`}
    sections={TERMS_SECTIONS}
    onClose={onClose}
  />
);
