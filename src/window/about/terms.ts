import { APP_NAME, COMPANY, COMPANY_EMAIL, COMPANY_URL } from '../../shared/brand.ts';
import type { PrivacySection } from '../../shared/legalText.ts';

export const TERMS_EFFECTIVE = 'November 19, 2026';

const section = (id: string, heading: string, ...body: PrivacySection['body']): PrivacySection => ({
  id,
  heading,
  body,
});

/** The terms on which the program may be used. */
export const TERMS_SECTIONS: readonly PrivacySection[] = [
  section(
    'agreement',
    'Agreement',
    `These terms are an agreement between you and ${COMPANY} (“we”) about ${APP_NAME} (“the program”). By installing or using the program you accept them. If you do not accept them, do not use it.`,
  ),
  section(
    'license',
    'License',
    'We give you a personal, non-exclusive license, which you cannot transfer, to install the program on the computers that you use and to write, edit and publish books with it, for private and for commercial work.',
  ),
  section(
    'work',
    'Your work is yours',
    'Everything that you write, import or make with the program belongs to you, or to whoever held the rights before. We claim no rights in it, and we never receive it.',
    'Books that you publish owe us nothing. The line “Built with Marrowleaf” and the page mark that exports can carry are yours to turn off.',
  ),
  section('limits', 'What you may not do', 'You may not:', {
    list: [
      'sell, rent or lend the program itself, or pass it on as your own;',
      'remove notices of copyright or license from it;',
      'take it apart, or change it, beyond what the law allows whatever a license says;',
      'use it to break the law or the rights of others.',
    ],
  }),
  section(
    'backups',
    'Your copies',
    'The program takes great care of your books, but a computer can fail, be lost or be stolen. Keep copies of your work in another place. Cloud sync carries deletions along, so it is no replacement for such copies.',
  ),
  section(
    'ai',
    'AI services',
    'AI features use services of other companies, with an account and an API key of your own. Their terms and prices apply to you, and what they charge is between you and them.',
    'What an AI writes, proposes or finds can be wrong, incomplete, or like the work of others. Check it before you use it. Publishers, shops and contests may have rules about texts made with AI; keeping to them is up to you.',
  ),
  section(
    'detection',
    'AI detection',
    'Services that judge whether a person or an AI wrote a text are often wrong. Do not use their results as the only ground for a decision about somebody.',
  ),
  section(
    'cloud',
    'Cloud sync',
    'Cloud sync stores encrypted files in your own Google Drive, and Google’s terms apply to it. If you lose both the sync password and the recovery key, you cannot open the cloud copy any more, and neither can we.',
  ),
  section(
    'fonts',
    'Fonts and pictures',
    'You are responsible for having the rights to the fonts, pictures and texts that you add. The four typefaces that come with the program may be embedded in your books.',
  ),
  section(
    'print',
    'Printed books',
    'Printers and shops have requirements of their own, and these change. Look through the finished file, and order a proof copy before you print many.',
  ),
  section(
    'updates',
    'Updates',
    'We may offer new versions and may stop offering old ones. You decide whether a new version is installed. These terms apply to it as well, unless it brings new ones.',
  ),
  section(
    'privacy',
    'Privacy',
    'The privacy policy says what stays on your computer and what is sent where. You find it in the About box.',
  ),
  section(
    'others',
    'Components by others',
    'The program contains components by others, each under its own license. Those licenses come with the program, and nothing in these terms limits the rights that they give you.',
  ),
  section(
    'ownership',
    'Ownership',
    `The program is licensed, not sold. ${COMPANY} and its licensors keep all rights that these terms do not give you. “${APP_NAME}” and its mark are ours.`,
  ),
  section(
    'warranty',
    'No warranty',
    'As far as the law allows, the program is provided as it is, without warranties of any kind, express or implied, such as those of merchantability, fitness for a particular purpose and non-infringement.',
  ),
  section(
    'liability',
    'Limits of liability',
    'As far as the law allows, we are not liable for indirect or consequential damage, for lost profits or for lost data, and our whole liability is limited to what you have paid us for the program in the twelve months before, or to 50 US dollars if that is more.',
    'Nothing here limits liability for intent or gross negligence, for injury to life, body or health, or any other liability that the law does not let us limit.',
  ),
  section(
    'consumers',
    'Your rights as a consumer',
    'Where the law of your country gives consumers rights that a contract cannot take away, you keep them.',
  ),
  section(
    'end',
    'End of the license',
    'You may stop using the program at any time. The license ends if you break these terms and do not put that right within 30 days after we have told you. Your books stay yours, as plain Markdown files that any text editor opens.',
  ),
  section(
    'export',
    'Export rules',
    'The program contains encryption. You may not use it or pass it on where export laws or sanctions forbid that.',
  ),
  section(
    'general',
    'General',
    'If a part of these terms is not valid, the rest still applies. If we do not insist on a right at once, we do not give it up. These terms are the whole agreement about the program.',
  ),
  section('contact', 'Contact', `Questions about these terms: ${COMPANY_EMAIL}`, `${COMPANY} · ${COMPANY_URL}`),
];
