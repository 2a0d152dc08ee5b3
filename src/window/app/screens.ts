import type { ComponentType } from 'react';
import type { BookSummary } from '../../shared/library/types.ts';

interface Closable {
  onClose: () => void;
}

/** What the window is made of besides the bookshelf, with the properties that each screen or dialog is given. */
interface Screens {
  BookScreen: ComponentType<{ bookId: string; requested?: { chapterId: string; tick: number } | undefined }>;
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
  /** Without a file it asks for one. */
  ImportDialog: ComponentType<Closable & { file?: string | undefined; onImported: (book: { id: string }) => void }>;
  ReplaceManuscriptDialog: ComponentType<Closable & { book: BookSummary; onReplaced: () => void }>;
  BookDetailsDialog: ComponentType<Closable & { bookId: string; onSaved: () => void }>;
  /** Without a book: the series of the whole bookshelf. */
  SeriesDialog: ComponentType<Closable & { bookId?: string | undefined; onChanged: () => Promise<void> }>;
  ExportDialog: ComponentType<Closable & { bookId: string }>;

  /** Always there; each decides itself whether it shows. */
  PdfConversionBar: ComponentType;
  WhatsNewDialog: ComponentType;
  UpdatePrompt: ComponentType;
  CloudDialogHost: ComponentType;
  PrivacyNoticeBanner: ComponentType;
  CloudNoticeBanner: ComponentType;
  OfflineBadge: ComponentType;
  CloudBadge: ComponentType;
}

/** The screens that stand. Nothing in the window offers one that does not. */
export const screens: Partial<Screens> = {};
