import addresses from './addresses.json' with { type: 'json' };

// The addresses in the source are stand-ins. Packaging puts the maker's own in their place.

/** Who made the program and where its pages are. Names inside stored data stand on their own and never follow these. */
export const APP_NAME = 'Marrowleaf';
export const COMPANY = 'Ostrander Technologies';
export const COMPANY_URL = addresses.website;
export const COMPANY_URL_LABEL = COMPANY_URL.replace(/^https?:\/\/|\/$/g, '');
export const COMPANY_EMAIL = addresses.email;
/** Empty leaves it out of the privacy policy. */
export const COMPANY_ADDRESS = addresses.postal;
export const PRODUCT_URL = addresses.product;
export const MANUAL_URL = addresses.manual;
/** Host and path of the product's page as copyright pages print it. While it is empty, they leave the line out. */
export const MARROWLEAF_WEBSITE = addresses.copyrightPage;
const COPYRIGHT_YEARS = '2026';
export const COPYRIGHT_NOTICE = `© ${COPYRIGHT_YEARS} ${COMPANY}. All rights reserved.`;
/** By which Windows knows the program's windows and shortcuts as one. */
export const APP_ID = `${COMPANY}.${APP_NAME}`.replaceAll(' ', '');
/** The words of the banner that exports can carry. */
export const BANNER_TEXT = `Built with ${APP_NAME}`;
/** What its picture is called where it cannot be seen. */
export const BANNER_LOGO_NAME = `${APP_NAME} logo`;
