import { useApp } from '../app/context.ts';
import { screens } from '../app/screens.ts';

interface PrivacyLinkProps {
  label?: string;
  /** A small link, unless it is to look like a button. */
  className?: string;
}

/** Leads to the privacy policy from what a screen says about privacy. */
export function PrivacyLink({ label = 'Privacy policy', className = 'link' }: PrivacyLinkProps) {
  const { openPrivacy } = useApp();
  if (!screens.PrivacyPolicyDialog) return null;
  return (
    <button type="button" className={className} onClick={openPrivacy}>
      {label}
    </button>
  );
}
