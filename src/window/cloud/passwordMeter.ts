import { MIN_PASSWORD } from '../../shared/cloud/password.ts';

const LABELS = [`At least ${MIN_PASSWORD} characters`, 'Weak', 'Fair', 'Good', 'Strong'];
const KINDS = [/[a-z]/, /[A-Z]/, /[0-9]/, /[^a-zA-Z0-9]/];

/** How strong a password is, from 0 (too short) to 4. */
export function syncPasswordMeter(password = ''): { score: number; label: string } {
  const { length } = password;
  const isMixed = KINDS.filter((kind) => kind.test(password)).length >= 3;
  const merits = [length >= 12, length >= 16 || (length >= 12 && isMixed), length >= 10 && isMixed];
  const score = length < MIN_PASSWORD ? 0 : 1 + merits.filter(Boolean).length;
  return { score, label: LABELS[score]! };
}
