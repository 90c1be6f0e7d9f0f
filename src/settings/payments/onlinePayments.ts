import { getClient, type BackendClient } from '@/core/backend/state';
import { chooseDialog, confirmDialog, longToast, toast, toastError } from '@/core/dialogs';
import {
  hasOnlinePaymentsColumn,
  isOwner,
  onlinePaymentsOffIn,
  setCachedOnlinePaymentsOff,
} from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { withTimeout } from '@/core/net';
import { fetchSignedInUser } from '@/core/session';
import { t, type TextKey } from '@/i18n/messages';
import { normalizeBusinessCountry } from '../../../supabase/functions/_shared/country';
import { settingsStore } from '../screen/store';
import { type BankField, type BankGap, bankGapField, bankGapOf } from './bankGap';
import { absorbCardFees } from './fees';

const WRITE_MS = 15_000;
const READ_MS = 8000;

interface Change {
  client: BackendClient;
  userId: string;
  /** Whether clients can pay online from now on. */
  accept: boolean;
  /** Invoices name another way to pay. */
  bankReady: boolean;
  confirmOff: () => Promise<boolean>;
  /** Stops waiting for a call after `ms`. */
  within?: <T>(call: PromiseLike<T>, ms: number) => PromiseLike<T>;
}

/** Reads the owner's row to tell what was saved, as an answer can get lost. */
async function saveOnlinePaymentsSwitch(
  change: Change,
): Promise<'need_bank' | 'cancelled' | 'failed' | 'saved'> {
  const { client, userId, accept, bankReady, confirmOff, within = (call) => call } = change;
  if (!accept) {
    if (!bankReady) return 'need_bank';
    if (!(await confirmOff())) return 'cancelled';
  }
  const isAccepted = await within(
    client.rpc('set_online_payments_disabled', { p_disabled: !accept }),
    WRITE_MS,
  ).then(
    ({ error }) => !error,
    () => false,
  );
  const row = await within(
    client.from('profiles').select('online_payments_disabled').eq('id', userId).maybeSingle(),
    READ_MS,
  ).then(
    ({ data }) => data,
    () => null,
  );
  const isSaved = hasOnlinePaymentsColumn(row) ? onlinePaymentsOffIn(row) === !accept : isAccepted;
  return isSaved ? 'saved' : 'failed';
}

/**
 * Turns online payments on or off. `showBankDetails` opens the view for the bank details, without which invoices would
 * name no way to pay.
 */
export async function toggleOnlinePayments(accept: boolean, showBankDetails: () => void): Promise<void> {
  const store = settingsStore();
  try {
    const { id } = await fetchSignedInUser();
    if (!isOwner()) return toastError(t('settings.onlinePaymentsOwnerOnly'));
    // Invoices print the stored details, and what is typed here may not have been saved yet.
    if (!accept && !(await store.saveAll())) return;

    const { profile, howToPayUsable } = store.get();
    const country = normalizeBusinessCountry(profile.country);
    const gap = bankGapOf(profile);
    const bankReady = !gap || (country === 'US' && howToPayUsable);
    if (country === 'US' && !accept && !(await choosesToTurnOff(id, bankReady))) return;

    const outcome = await saveOnlinePaymentsSwitch({
      client: getClient(),
      userId: id,
      accept,
      bankReady,
      within: withTimeout,
      confirmOff: () =>
        confirmDialog({
          title: t('settings.onlinePaymentsConfirmOffTitle'),
          message: t(offBodyFor(country)),
          confirmText: t('settings.onlinePaymentsConfirmOff'),
          destructive: true,
        }),
    });
    if (outcome === 'failed') toastError(t('settings.onlinePaymentsFailed'));
    if (outcome === 'need_bank' && gap) {
      showBankDetails();
      askForBankDetails(gap, profile.country);
    }
    if (outcome !== 'saved') return;
    store.noteSaved({ online_payments_disabled: !accept });
    setCachedOnlinePaymentsOff(!accept);
    logger.logEvent('online_payments_toggled', { on: accept });
    toast(t(accept ? 'settings.onlinePaymentsDoneOn' : 'settings.onlinePaymentsDoneOff'));
  } catch {
    toastError(t('settings.onlinePaymentsFailed'));
  }
}

const FIELD_WORDS: Record<Exclude<BankField, 'show'>, TextKey> = {
  details: 'settings.bankFieldDetails',
  account: 'settings.bankFieldAccount',
  bsb: 'settings.bankFieldBsb',
  sortCode: 'settings.bankFieldSortCode',
  routing: 'settings.bankFieldRouting',
};

function askForBankDetails(gap: BankGap, country: string): void {
  logger.logEvent('online_payments_blocked', {
    routing_missing: gap.routing,
    account_missing: gap.account,
    show_off: gap.showOff,
  });
  const field = bankGapField(gap, country);
  toastError(
    field === 'show'
      ? t('settings.onlinePaymentsNeedShowOnInvoices')
      : t('settings.onlinePaymentsNeedBankField', { field: t(FIELD_WORDS[field]) }),
  );
}

function offBodyFor(country: string | null): TextKey {
  if (country === 'US') return 'howToPay.onlineOffBodyUs';
  return country === 'AU' ? 'settings.onlinePaymentsConfirmOffBody' : 'howToPay.onlineOffBodyBank';
}

/** First offers American owners to pay the card fee themselves: often they only want to spare clients the fee. */
async function choosesToTurnOff(userId: string, isReady: boolean): Promise<boolean> {
  const { get, editProfile } = settingsStore();
  const choice = await chooseDialog({
    title: t('howToPay.cardOffTitle'),
    message: t('howToPay.cardOffMessage'),
    items: [
      { icon: 'cash-outline', label: t('howToPay.cardOffAbsorb') },
      { icon: 'card-outline', label: t(isReady ? 'howToPay.cardOffTurnOff' : 'howToPay.cardOffAddFirst') },
    ],
  });
  if (choice === 0) {
    if (get().profile.default_pass_fees) await absorbCardFees(userId, editProfile);
    else toast(t('howToPay.alreadyAbsorbing'));
  }
  if (choice === 1 && !isReady) longToast(t('howToPay.needDetails'));
  return choice === 1 && isReady;
}
