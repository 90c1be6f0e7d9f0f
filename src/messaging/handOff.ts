import { toast, toastError } from '@/core/dialogs';
import { getCachedCountry, getCachedSmsCopyMode } from '@/core/identity';
import { t } from '@/i18n/messages';
import { getAppState, onAppStateChange } from '@/platform/appState';
import { copyText } from '@/platform/clipboard';
import { pulseSuccess, pulseWarning } from '@/platform/haptics';
import { links } from '@/platform/links';
import { chatNumber, dialledNumber } from './chatNumber';

/**
 * Opens a text in WhatsApp or in the phone's own app, where the user sends it. Otherwise, copies the text, or
 * `copyFallback` if the text is empty. Never throws.
 */
export async function openSMS(
  phone: string,
  body: string,
  copyFallback = '',
  preferChatApp = false,
): Promise<void> {
  const number = dialledNumber(phone);
  const text = encodeURIComponent(body);
  const toCopy = body || copyFallback;
  if (preferChatApp && (await opens(`https://wa.me/${chatNumber(phone, getCachedCountry())}?text=${text}`)))
    return;
  if (maybeCopyInsteadOfSms(toCopy) || (await opens(`sms:${number}?body=${text}`)) || !toCopy) return;
  await copyAndTell(toCopy, () =>
    toastError(t(preferChatApp ? 'jobCard.smsOrWhatsappUnavailable' : 'jobCard.smsUnavailableCopied')),
  );
}

/** How long the other app may take to come to the front. */
const SHOW_MS = 1500;

/**
 * For texts that are opened one after another. Call it after `openSMS`: it ends when the other app is in front. Until
 * then, an impatient second tap would open the next client's text over this one, and nobody would send this one.
 */
export function otherAppShown(): Promise<void> {
  if (getAppState() !== 'active') return Promise.resolve();
  return new Promise((resolve) => {
    const timer = setTimeout(end, SHOW_MS);
    const stop = onAppStateChange(end);
    function end(): void {
      clearTimeout(timer);
      stop();
      resolve();
    }
  });
}

/** Copies the text and returns true if this member prefers to paste texts. */
function maybeCopyInsteadOfSms(text: string): boolean {
  if (!getCachedSmsCopyMode() || !text.trim()) return false;
  copyTextForClient(text);
  return true;
}

/** Copies a text for the user to paste, and says how it went. */
function copyTextForClient(text: string): void {
  if (!text.trim()) {
    toast(t('jobCard.openTextingApp'));
    pulseWarning();
    return;
  }
  void copyAndTell(text.trim(), () => {
    toast(t('common.copied'));
    pulseSuccess();
  });
}

/** Copying can fail: a browser refuses it if the tap was more than a few seconds ago. */
const copyAndTell = (text: string, tellCopied: () => void): Promise<void> =>
  copyText(text).then(tellCopied, () => toastError(t('common.dbErrFallbackGeneric')));

const opens = (url: string): Promise<boolean> =>
  links.open(url).then(
    () => true,
    () => false,
  );
