/** Who made the program and where its pages are. Names inside stored data stand on their own and never follow these. */
export const APP_NAME = 'Marrowleaf';
export const COMPANY = 'Ostrander Technologies';
export const COMPANY_URL = 'https://ostrander.example';
export const COMPANY_URL_LABEL = COMPANY_URL.slice('https://'.length);
export const COMPANY_EMAIL = 'hello@ostrander.example';
/** Empty leaves it out of the privacy policy. */
export const COMPANY_ADDRESS = '';
export const PRODUCT_URL = `${COMPANY_URL}/marrowleaf`;
export const MANUAL_URL = `${PRODUCT_URL}/manual`;
/** Host and path of the product's page as copyright pages print it. While it is empty, they leave the line out. */
export const MARROWLEAF_WEBSITE: string = '';
const COPYRIGHT_YEARS = '2026';
export const COPYRIGHT_NOTICE = `© ${COPYRIGHT_YEARS} ${COMPANY}. All rights reserved.`;
/** By which Windows knows the program's windows and shortcuts as one. */
export const APP_ID = `${COMPANY}.${APP_NAME}`.replaceAll(' ', '');
/** The words of the banner that exports can carry. */
export const BANNER_TEXT = `Built with ${APP_NAME}`;
