import type { ComponentType } from 'react';
import type { OpenElsewhereInfo } from '../../shared/cloud/types.ts';
import type { BookDetailsDialogProps } from '../details/BookDetailsDialog.tsx';
import type { FixUpProps } from '../editor/fixUps/fixUp.ts';
import type { ExportDialogProps } from '../export/ExportDialog.tsx';
import type { ImportDialogProps } from '../import/ImportDialog.tsx';
import type { ReplaceManuscriptDialogProps } from '../import/ReplaceManuscriptDialog.tsx';
import { later } from './later.ts';

interface Closable {
  onClose: () => void;
}

interface Badge {
  /** Beside other buttons: no more than an icon. */
  compact?: boolean;
}

/** What the window is made of besides the bookshelf and the open book, with the properties that each screen or dialog is given. */
interface Screens {
  CharactersScreen: ComponentType<{
    bookId: string;
    bookTitle: string;
    openId?: string | undefined;
    onBack: () => void;
  }>;

  SettingsDialog: ComponentType<Closable & { initialTab: string }>;
  AboutDialog: ComponentType<Closable>;
  ReleaseNotesDialog: ComponentType<Closable>;
  PrivacyPolicyDialog: ComponentType<Closable>;
  TermsDialog: ComponentType<Closable>;
  ImportDialog: ComponentType<ImportDialogProps>;
  ReplaceManuscriptDialog: ComponentType<ReplaceManuscriptDialogProps>;
  BookDetailsDialog: ComponentType<BookDetailsDialogProps>;
  /** Without a book: the series of the whole bookshelf. */
  SeriesDialog: ComponentType<Closable & { bookId?: string | undefined; onChanged: () => Promise<void> }>;
  ExportDialog: ComponentType<ExportDialogProps>;
  SceneBreaksDialog: ComponentType<FixUpProps>;
  DiaryDatesDialog: ComponentType<FixUpProps>;

  /** Always there; each decides itself whether it shows. */
  PdfConversionBar: ComponentType;
  WhatsNewDialog: ComponentType;
  UpdatePrompt: ComponentType;
  CloudDialogHost: ComponentType;
  CloudNoticeBanner: ComponentType;
  OfflineBadge: ComponentType<Badge>;
  CloudBadge: ComponentType<Badge>;
  /** Shows nothing without something to say. */
  OpenElsewhereBanner: ComponentType<Closable & { info: OpenElsewhereInfo | null }>;
}

/** Each is loaded when it is first shown. */
export const screens: Screens = {
  CharactersScreen: later(async () => (await import('../characters/CharactersScreen.tsx')).CharactersScreen),
  AboutDialog: later(async () => (await import('../about/AboutBox.tsx')).AboutDialog),
  ReleaseNotesDialog: later(async () => (await import('../about/ReleaseNotesDialog.tsx')).ReleaseNotesDialog),
  PrivacyPolicyDialog: later(async () => (await import('../about/PrivacyPolicyDialog.tsx')).PrivacyPolicyDialog),
  TermsDialog: later(async () => (await import('../about/TermsDialog.tsx')).TermsDialog),
  WhatsNewDialog: later(async () => (await import('../about/WhatsNewDialog.tsx')).WhatsNewDialog),
  OfflineBadge: later(async () => (await import('../settings/OfflineBadge.tsx')).OfflineBadge),
  SceneBreaksDialog: later(async () => (await import('../editor/fixUps/SceneBreaksDialog.tsx')).SceneBreaksDialog),
  DiaryDatesDialog: later(async () => (await import('../editor/fixUps/DiaryDatesDialog.tsx')).DiaryDatesDialog),
  SettingsDialog: later(async () => (await import('../settings/SettingsDialog.tsx')).SettingsDialog),
  ImportDialog: later(async () => (await import('../import/ImportDialog.tsx')).ImportDialog),
  PdfConversionBar: later(async () => (await import('../import/PdfConversionBar.tsx')).PdfConversionBar),
  ReplaceManuscriptDialog: later(
    async () => (await import('../import/ReplaceManuscriptDialog.tsx')).ReplaceManuscriptDialog,
  ),
  ExportDialog: later(async () => (await import('../export/ExportDialog.tsx')).ExportDialog),
  BookDetailsDialog: later(async () => (await import('../details/BookDetailsDialog.tsx')).BookDetailsDialog),
  SeriesDialog: later(async () => (await import('../characters/series/SeriesDialog.tsx')).SeriesDialog),
  UpdatePrompt: later(async () => (await import('../updates/UpdatePrompt.tsx')).UpdatePrompt),
  CloudDialogHost: later(async () => (await import('../cloud/CloudDialogHost.tsx')).CloudDialogHost),
  CloudNoticeBanner: later(async () => (await import('../cloud/CloudNoticeBanner.tsx')).CloudNoticeBanner),
  CloudBadge: later(async () => (await import('../cloud/CloudBadge.tsx')).CloudBadge),
  OpenElsewhereBanner: later(async () => (await import('../cloud/OpenElsewhereBanner.tsx')).OpenElsewhereBanner),
};
