import type { KeyboardTypeOptions } from 'react-native';
import { looksLikeError, reportUserVisibleError } from '@/core/logging/crash';
import { t } from '@/i18n/messages';
import { promptText, showAlert } from '@/platform/alert';
import type { IconName } from '@/app/ui/Icon';

// Questions and notices, also for code outside of components. `DialogProvider` shows them. Until it is mounted, the
// system's own dialogs are used. This file imports no view, so that any file may import it.

export interface Choice {
  label: string;
  icon?: IconName;
  color?: string;
  destructive?: boolean;
  disabled?: boolean;
}

interface Texts {
  title?: string;
  message?: string;
}

export interface AlertRequest extends Texts {
  confirmText?: string;
}
export interface ConfirmRequest extends AlertRequest {
  cancelText?: string;
  destructive?: boolean;
}
export interface ChooseRequest extends Texts {
  items: Choice[];
}
export interface PromptRequest extends AlertRequest {
  cancelText?: string;
  defaultValue?: string;
  placeholder?: string;
  keyboardType?: KeyboardTypeOptions;
}

export type DialogRequest =
  | ({ kind: 'alert' } & AlertRequest)
  | ({ kind: 'confirm' } & ConfirmRequest)
  | ({ kind: 'choose' } & ChooseRequest)
  | ({ kind: 'prompt' } & PromptRequest);

/** Resolves with the user's choice, or with undefined if the host unmounts first. */
export type DialogHost = (request: DialogRequest) => Promise<unknown>;

export type ToastVariant = 'info' | 'success' | 'error';

export interface ToastRequest {
  message: string;
  variant: ToastVariant;
  /** In milliseconds. */
  duration: number;
}

export type ToastHost = (request: ToastRequest) => void;

let dialogHost: DialogHost | null = null;
let toastHost: ToastHost | null = null;
/** When the toast on screen disappears; 0 if it only reports a success. */
let noticeShownUntil = 0;

export const isDialogHostReady = () => dialogHost !== null;
export const isToastHostReady = () => toastHost !== null;

export function __registerDialogHost(host: DialogHost): () => void {
  dialogHost = host;
  return () => {
    if (dialogHost === host) dialogHost = null;
  };
}

export function __registerToastHost(host: ToastHost): () => void {
  toastHost = host;
  noticeShownUntil = 0;
  return () => {
    if (toastHost === host) toastHost = null;
  };
}

export async function alertDialog(request: AlertRequest): Promise<void> {
  const { title, message } = request;
  if (looksLikeError(title, message)) reportUserVisibleError('dialog', title, message);
  await ask({ ...request, kind: 'alert' });
}

export const confirmDialog = async (request: ConfirmRequest): Promise<boolean> =>
  (await decideDialog(request)) === true;

/** The user's yes or no, or null when they left without either. */
export async function decideDialog(request: ConfirmRequest): Promise<boolean | null> {
  const answer = await ask({ ...request, kind: 'confirm' });
  return typeof answer === 'boolean' ? answer : null;
}

/** The index of the chosen item, or null. */
export async function chooseDialog(request: ChooseRequest): Promise<number | null> {
  const answer = await ask({ ...request, kind: 'choose' });
  return typeof answer === 'number' ? answer : null;
}

/** The typed text, which may be empty, or null when the user left. */
export async function promptDialog(request: PromptRequest): Promise<string | null> {
  const answer = await ask({ ...request, kind: 'prompt' });
  return typeof answer === 'string' ? answer : null;
}

const ask = (request: DialogRequest) => (dialogHost ?? askSystem)(request);

const askSystem: DialogHost = async (request) => {
  const { title = '', message } = request;
  const cancel = (text?: string) => ({ text: text || t('common.cancel'), style: 'cancel' as const });
  const styled = (text: string, isDestructive?: boolean) => ({
    text,
    style: isDestructive ? ('destructive' as const) : undefined,
  });

  if (request.kind === 'choose') {
    const choices = request.items.map((item) => styled(item.label, item.destructive));
    const chosen = await showAlert(title, undefined, [...choices, cancel()]);
    return chosen === choices.length ? null : chosen;
  }
  const confirmText = request.confirmText || t('common.ok');
  if (request.kind === 'confirm') {
    const buttons = [cancel(request.cancelText), styled(confirmText, request.destructive)];
    const chosen = await showAlert(title, message, buttons);
    return chosen === null ? null : chosen === 1;
  }
  if (request.kind === 'prompt' && promptText) {
    const { cancelText, defaultValue } = request;
    return promptText({ title, message, confirmText, cancelText: cancel(cancelText).text, defaultValue });
  }
  await showAlert(title, message, [{ text: confirmText }]);
  return null;
};

const SHOWN_MS: Record<ToastVariant, number> = { error: 4000, success: 3500, info: 2500 };

interface ToastOptions {
  variant?: ToastVariant;
  duration?: number;
}

/** A short notice that takes the place of the one on screen. */
export function toast(
  message: string,
  { variant = 'info', duration = SHOWN_MS[variant] }: ToastOptions = {},
): void {
  if (!message) return;
  if (variant === 'error') reportUserVisibleError('toast', undefined, message);
  noticeShownUntil = variant === 'success' ? 0 : Date.now() + duration;
  if (toastHost) toastHost({ message, variant, duration });
  else void showAlert(message);
}

export const toastSuccess = (message: string): void => toast(message, { variant: 'success' });
export const toastError = (message: string): void => toast(message, { variant: 'error' });

const READING_MS_PER_CHARACTER = 60;

/** For a long notice: it stays for as long as it takes to read. */
export function longToast(message: string, variant: ToastVariant = 'info'): void {
  const duration = Math.max(SHOWN_MS[variant], message.length * READING_MS_PER_CHARACTER);
  toast(message, { variant, duration });
}

/** Reports a success, unless the toast on screen may tell of a problem with the same action. */
export function toastUnlessNotice(message: string, options?: ToastOptions): void {
  if (Date.now() >= noticeShownUntil) toast(message, options);
}
