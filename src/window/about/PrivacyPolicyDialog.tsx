import { APP_NAME } from '../../shared/brand.ts';
import { POLICY_EFFECTIVE } from '../../shared/privacyNotice.ts';
import { PRIVACY_SECTIONS } from '../../shared/privacyPolicy.ts';
import { LegalDialog } from './LegalDialog.tsx';

export const PrivacyPolicyDialog = ({ onClose }: { onClose: () => void }) => (
  <LegalDialog
    title="Privacy policy"
    about={`${APP_NAME} · Effective ${POLICY_EFFECTIVE}`}
    sections={PRIVACY_SECTIONS}
    onClose={onClose}
  />
);
