import { confirmDialog, longToast, toast, toastError } from '@/core/dialogs';
import { fromCents, twoDecimals } from '@/core/money';
import { dateAndTime } from '@/i18n/dates';
import { t, type TextKey } from '@/i18n/messages';
import { confirmWithBiometrics } from '@/invoicing/charging/confirmCharge';
import { newPayoutRequestId, payOutInstantly, type PayoutOffer, type PayoutOutcome } from './payoutData';

const PAID_TOAST_MS = 6000;

const REFUSAL_TEXTS = new Map<string, TextKey>([
  ['balance_insufficient', 'instantPayout.refusedBalance'],
  ['instant_payouts_unsupported', 'instantPayout.refusedUnsupported'],
  ['instant_payouts_limit_exceeded', 'instantPayout.refusedLimit'],
  ['instant_payouts_config_disabled', 'instantPayout.refusedDisabled'],
  ['platform_not_permitted', 'instantPayout.refusedDisabled'],
  ['payouts_not_allowed', 'instantPayout.refusedPaused'],
  ['amount_too_small', 'instantPayout.refusedTooSmall'],
  ['admin_required', 'instantPayout.ownerOnly'],
  ['payout_in_progress', 'instantPayout.inProgress'],
  ['payout_failed', 'instantPayout.payoutFailed'],
  ['payout_settling', 'instantPayout.settling'],
  ['too_slow', 'instantPayout.tooSlow'],
  ['platform_paused', 'instantPayout.platformPaused'],
]);

/** Kept outside the component: an owner who leaves the screen and comes back must send the same request. */
let pending: { key: string; requestId: string } | null = null;

function payoutMoney(minorUnits: number, currency: string): string {
  const [amount, code] = [fromCents(minorUnits), currency.toUpperCase()];
  try {
    return new Intl.NumberFormat(undefined, { style: 'currency', currency: code }).format(amount);
  } catch {
    return `${twoDecimals(amount)} ${code}`;
  }
}

export const offerWords = ({ amount, feeEstimate, currency, destinationLabel }: PayoutOffer) => ({
  amount: payoutMoney(amount, currency),
  fee: payoutMoney(feeEstimate, currency),
  to: destinationLabel,
});

/** Asks in a dialog, then by the screen lock, or in a second dialog if the phone has none. */
export async function confirmPayout(offer: PayoutOffer): Promise<boolean> {
  const words = offerWords(offer);
  const question = {
    title: t('instantPayout.confirmTitle', words),
    confirmText: t('instantPayout.confirmButton'),
  };
  if (!(await confirmDialog({ ...question, message: t('instantPayout.confirmBody', words) }))) return false;
  const check = await confirmWithBiometrics(question.title);
  if (check !== 'unavailable') return check === 'passed';
  return confirmDialog({ ...question, message: t('instantPayout.noLockBody', words), destructive: true });
}

export async function sendPayout(offer: PayoutOffer): Promise<PayoutOutcome> {
  const key = [offer.amount, offer.currency, offer.destination].join(':');
  if (pending?.key !== key) pending = { key, requestId: newPayoutRequestId() };
  const outcome = await payOutInstantly(offer, pending.requestId);
  if (outcome.kind === 'paid' || (outcome.kind === 'refused' && outcome.code === 'payout_failed'))
    pending = null;
  announce(outcome, offer.destinationLabel);
  return outcome;
}

function announce(outcome: PayoutOutcome, to: string): void {
  if (outcome.kind === 'unconfirmed') return longToast(t('instantPayout.unconfirmed'), 'error');
  if (outcome.kind === 'changed') return toastError(t('instantPayout.changed'));
  if (outcome.kind === 'refused') {
    const key = REFUSAL_TEXTS.get(outcome.code);
    return longToast(key ? t(key) : outcome.message || t('instantPayout.failed'), 'error');
  }
  const amount = payoutMoney(outcome.amount, outcome.currency);
  const message =
    outcome.arrivalDate === null
      ? t('instantPayout.paid', { amount, to })
      : t('instantPayout.paidBy', { amount, to, when: arrivalText(outcome.arrivalDate) });
  toast(message, { variant: 'success', duration: PAID_TOAST_MS });
}

const arrivalText = (seconds: number) => dateAndTime(new Date(seconds * 1000).toISOString());
