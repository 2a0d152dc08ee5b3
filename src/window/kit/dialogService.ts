import { createContext, useContext } from 'react';

interface Question {
  title: string;
  message?: string;
}

export interface ConfirmOptions extends Question {
  confirmLabel?: string;
  cancelLabel?: string;
  /** The confirm button destroys something. */
  danger?: boolean;
  /** Enter answers no. */
  defaultCancel?: boolean;
}

export type AlertOptions = Pick<ConfirmOptions, 'title' | 'message' | 'confirmLabel' | 'danger'>;

export interface PromptOptions extends Question {
  label?: string;
  value?: string;
  placeholder?: string;
  confirmLabel?: string;
  allowEmpty?: boolean;
  /** Attributes of the field. */
  field?: object;
  /** Answers what is wrong with the trimmed text, or nothing. */
  validate?: (text: string) => Promise<string | undefined | null>;
}

export interface ChooseOptions<Id extends string = string> extends Question {
  options: { id: Id; label: string; detail?: string; danger?: boolean }[];
  width?: number;
}

/** Asks the writer something and waits for the answer. */
export interface DialogService {
  /** True only when the confirm button is pressed. */
  confirm(options: ConfirmOptions): Promise<boolean>;
  /** Always true, however it is closed. */
  alert(options: AlertOptions): Promise<true>;
  /** The text without white space at its ends, or null when cancelled. */
  prompt(options: PromptOptions): Promise<string | null>;
  /** The id of the option pressed, or null when cancelled. */
  choose<Id extends string>(options: ChooseOptions<Id>): Promise<Id | null>;
}

export const DialogContext = createContext<DialogService | undefined>(undefined);

/** The dialogs of the window; every screen lies inside their provider. */
export function useDialogs(): DialogService {
  return useContext(DialogContext)!;
}
