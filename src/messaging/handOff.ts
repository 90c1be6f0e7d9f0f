import { toast, toastError } from '@/core/dialogs';
import { getCachedCountry, getCachedSmsCopyMode } from '@/core/identity';
import { t } from '@/i18n/messages';
import { copyText } from '@/platform/clipboard';
import { pulseSuccess, pulseWarning } from '@/platform/haptics';
import { links } from '@/platform/links';
import { chatNumber, dialledNumber } from './chatNumber';

/**
 * Hands a text to the phone's own apps, for the user to send. Where none opens it goes to the clipboard, or
 * `copyFallback` does when it is empty. Never fails.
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

/** For members who would rather paste their texts themselves. Answers whether this member is one. */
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

/** A browser refuses the clipboard from a few seconds after the tap. */
const copyAndTell = (text: string, tellCopied: () => void): Promise<void> =>
  copyText(text).then(tellCopied, () => toastError(t('common.dbErrFallbackGeneric')));

const opens = (url: string): Promise<boolean> =>
  links.open(url).then(
    () => true,
    () => false,
  );
