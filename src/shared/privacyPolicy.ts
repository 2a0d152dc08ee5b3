import { APP_NAME, COMPANY, COMPANY_ADDRESS, COMPANY_EMAIL, COMPANY_URL } from './brand.ts';
import type { PrivacySection } from './legalText.ts';

const AI_SERVICES = 'Anthropic (Claude), OpenAI (ChatGPT), Google (Gemini), xAI (Grok), OpenRouter and DeepSeek';
const DETECTION_SERVICES = 'Pangram Labs, Originality AI, GPTZero and Copyleaks';
const contacts = (...parts: string[]) => parts.filter(Boolean).join(' · ');

export const PRIVACY_SECTIONS: readonly PrivacySection[] = [
  {
    id: 'summary',
    heading: 'Summary',
    body: [
      `${APP_NAME} is a program for writing, editing and publishing books that runs on your own computer. The main points:`,
      {
        list: [
          'Your work stays on your computer, in a folder that you choose.',
          'There is no account with us, and no advertising, analytics, telemetry, crash reports or tracking.',
          'The check for updates is the only connection to us. Writers in the United States are served from Virginia, everyone else from Frankfurt; those are asked before the server in the United States is used.',
          'AI features send the text that you choose straight to the service that you choose, with your own key.',
          'Cloud sync is optional. Your books are encrypted on your computer before they leave it.',
          'We neither sell nor share personal information.',
        ],
      },
    ],
  },
  {
    id: 'who',
    heading: 'Who we are',
    body: [
      `${COMPANY} makes ${APP_NAME}. For the little information described here we are the controller under the GDPR of the European Union and of the United Kingdom, and the business under the California Consumer Privacy Act (CCPA).`,
      contacts(COMPANY_EMAIL, COMPANY_URL, COMPANY_ADDRESS),
    ],
  },
  {
    id: 'device',
    heading: 'Information that stays on your computer',
    body: [
      `${APP_NAME} keeps what it stores in three places: the folder of your bookshelf, the settings folder beside it, whose name ends in ".config", and the folder "${APP_NAME}" among your user’s program data. They hold:`,
      {
        list: [
          'your books with their pictures, comments, sources and earlier versions, and your characters with their portraits;',
          'the results of AI reviews and AI detection, and how far character builds and PDF conversions have come;',
          'your settings. API keys are stored under the protection that your system offers for secrets, unless you turn that off;',
          'the dates of update checks and the version that ran last;',
          'the bookshelves that you have opened;',
          'for cloud sync, the e-mail address of your Google account, the state of the sync, the sign-in and, if you wish, the remembered key. The last two are protected like your API keys.',
        ],
      },
      'All of it is yours to view, change and delete: the books in any text editor, the settings in the program. To remove everything, delete these three folders.',
    ],
  },
  {
    id: 'updates',
    heading: 'Update checks',
    body: [
      `An installed copy of ${APP_NAME} asks our update server whether there is a new version: at the start or as often as you choose in Settings → Updates, and whenever you press “Check for updates”. You can turn the automatic checks off. A copy that was not installed asks nothing.`,
      'There are two servers with the same files, both hosted by Amazon Web Services:',
      { list: ['Frankfurt, Germany', 'Virginia, United States'] },
      'Your computer’s region setting, or else its time zone, decides which of them is your home server. That is decided on your computer, and nothing is sent for it. You can choose the server yourself in Settings → Updates, and again for each update that is offered. The full release notes are read from your home server. When the server in Frankfurt cannot be reached, the one in the United States is used only if you agree. Like every request on the web, each of these tells the server:',
      {
        list: [
          'the IP address of your connection,',
          'the date and time,',
          'the name of the file that is asked for,',
          'the user agent, which says only what kind of program asks.',
        ],
      },
      'We keep no logs of these requests.',
      'The purpose is to bring you new versions and security fixes. Under the GDPR this rests on our legitimate interest in keeping the program safe and working (Article 6(1)(f)).',
    ],
  },
  {
    id: 'ai',
    heading: 'AI features you choose to use',
    body: [
      `AI features work only with an API key of your own, and send something only when you use them. What is sent goes straight to the service that you have chosen: ${AI_SERVICES}.`,
      'Rephrasing sends the selected passage with a little of the text around it. The AI Editor sends the selection or the chapter. An AI index sends the text of the whole book, part by part.',
      'Building characters with AI sends the text of the book and what your character entries say; the check of characters sends the chapter with the entries of those it names.',
      'Converting a PDF with AI sends its pages, ten at a time.',
      'Making a portrait sends the description that you see before you send it, and the main portrait if you let it serve as a model.',
      'Building characters with a chat AI on the web sends nothing by itself: the program writes instructions that you copy and paste where you like.',
      `AI detection sends the selected text or the chapter to the detection service of your choice: ${DETECTION_SERVICES}. ${COMPANY} receives none of all this. Each service has its own terms and its own privacy policy, which apply to what you send it.`,
    ],
  },
  {
    id: 'cloud',
    heading: 'Cloud sync with Google Drive (optional)',
    body: [
      'Cloud sync is off until you turn it on. It keeps the same bookshelf on all of your computers through your own Google Drive.',
      {
        list: [
          'Synced are your books with all that belongs to them, your characters and series, and the fonts that you have added. Your API keys and the program’s settings are never synced.',
          'Everything is encrypted on your computer with AES-256-GCM before it is sent. The key comes from your sync password, stretched with scrypt, or from your recovery key. We have neither, and cannot open your books.',
          'You sign in with Google in your browser. The program asks only for permission to use its own app-data folder in your Drive, and can see no other file there.',
          'Google can see your account, the IP address of your connection, and how many encrypted files there are, how large they are and when they change. It cannot see titles or text.',
          'While sync is on, each computer keeps an encrypted record there of which book it has open, so that your other computers can tell you.',
          `${APP_NAME}’s use of information received from Google APIs adheres to the Google API Services User Data Policy, including the Limited Use requirements: https://developers.google.com/terms/api-services-user-data-policy`,
        ],
      },
      'You can turn cloud sync off in Settings → Cloud sync, and delete the cloud library there. Your books on this computer stay.',
    ],
  },
  {
    id: 'links',
    heading: 'Links and other websites',
    body: [
      'Links open in your browser or your mail program. What you do on those sites falls under their own privacy policies.',
    ],
  },
  {
    id: 'not',
    heading: 'What we do not do',
    body: [
      {
        list: [
          'We do not sell personal information, and do not share it for advertising.',
          'We collect no sensitive information.',
          'We use no cookies and no tracking.',
          'We make no automated decisions about you, and no profiles.',
          'We never receive your sync password, your recovery key, your Google sign-in or your synced books.',
        ],
      },
    ],
  },
  {
    id: 'transfers',
    heading: 'International transfers',
    body: [
      'Outside the United States, update requests go to Frankfurt, Germany. They go to Virginia only if you choose or allow that server.',
      'AI services may process what you send them in other countries. Their own policies say where, and on what basis.',
      'Google stores the encrypted files of cloud sync in its own data centers, under the terms of your Google account.',
    ],
  },
  {
    id: 'retention',
    heading: 'How long information is kept',
    body: [
      'What is on your computer stays until you delete it. We keep no records of update requests. E-mails that you send us are kept only as long as we need them to answer you. Cloud copies stay in your Google Drive until you delete them; old encrypted versions go about a week after they were replaced.',
    ],
  },
  {
    id: 'security',
    heading: 'Security',
    body: [
      'Every request goes over HTTPS. An update is checked against its SHA-512 checksum before it is installed. API keys are stored encrypted where your system allows it. Files for the cloud are encrypted before they are uploaded.',
    ],
  },
  {
    id: 'gdpr',
    heading: 'Your rights (EEA, UK and Switzerland)',
    body: [
      'Under the GDPR you have the right to:',
      {
        list: [
          'know what information we hold about you, and get a copy of it;',
          'have it corrected, deleted or restricted;',
          'object to its use;',
          'take it elsewhere;',
          'complain to the data protection authority where you live.',
        ],
      },
      `Nearly all information is on your own computer, where you can do all of this yourself. For anything else write to ${COMPANY_EMAIL}. We answer within one month.`,
    ],
  },
  {
    id: 'ccpa',
    heading: 'Notice to California residents (CCPA)',
    body: [
      'The categories of personal information that we may receive:',
      {
        list: [
          'Identifiers: the IP address of an update request, and your e-mail address if you write to us.',
          'Internet activity: the date and time of an update request and the file that was asked for.',
        ],
      },
      'They come from your computer and from you. We use them to deliver updates and to answer you. They are disclosed only to the companies that run our servers and our mail. How long they are kept stands under “How long information is kept”.',
      'You have the right to know, to correct and to delete this information, to opt out of its sale or sharing (there is none), and not to be treated worse for using your rights.',
      `To use them, write to ${COMPANY_EMAIL}. We answer within 45 days.`,
    ],
  },
  {
    id: 'children',
    heading: 'Children',
    body: [`${APP_NAME} is not directed at children under 16, and we do not knowingly collect information about them.`],
  },
  {
    id: 'changes',
    heading: 'Changes to this policy',
    body: [
      `When this policy changes, it gets a new effective date and a line in the release notes, and ${APP_NAME} shows its privacy notice again at the next start.`,
    ],
  },
  {
    id: 'contact',
    heading: 'Contact us',
    body: [`Questions about privacy: ${COMPANY_EMAIL}`, contacts(COMPANY, COMPANY_ADDRESS, COMPANY_URL)],
  },
];
