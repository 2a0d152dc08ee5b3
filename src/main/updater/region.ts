import { userCountry } from '../../shell/index.ts';

/** Where this computer is, as far as it says itself. Language tells nothing: much of Europe writes American English. */
export const localRegion = (env = process.env): { country: string; timeZone: string } => ({
  country: env.MARROWLEAF_COUNTRY ?? userCountry(),
  timeZone: env.MARROWLEAF_TIMEZONE ?? Intl.DateTimeFormat().resolvedOptions().timeZone ?? '',
});
