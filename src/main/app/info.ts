import type { AppInfo } from '../../shared/app/types.ts';
import { APP_NAME, COMPANY, COMPANY_EMAIL, COMPANY_URL, COPYRIGHT_NOTICE } from '../../shared/brand.ts';
import type { Program } from './program.ts';

/** Who made the program, its version, and what it runs on. */
export const appInfo = ({ version, browser }: Pick<Program, 'version' | 'browser'>): AppInfo => ({
  name: APP_NAME,
  version,
  company: COMPANY,
  url: COMPANY_URL,
  email: COMPANY_EMAIL,
  copyright: COPYRIGHT_NOTICE,
  shell: browser.product,
  engine: browser.engine,
  runtime: process.versions.node,
});
