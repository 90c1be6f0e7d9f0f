import { humanizeDbError } from '@/core/dbErrors';
import { getCachedCountry } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { isNetReachable, messageOf } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { t } from '@/i18n/messages';
import { findCardKit } from '@/platform/cardKit';
import type { CardKit } from '@/platform/cardKit/types';
import { network } from '@/platform/network';
import { type PreparedPayment, preparePayment } from './paymentSheetData';

export type TakePaymentResult =
  | { ok: true; alreadyPaid?: boolean }
  /** `canceled`: the user closed the sheet, and needs no message. */
  | { ok: false; canceled?: boolean; msg: string };

const PAYMENT_FAILED = 'Payment failed.';

/**
 * Takes a payment in person, by card or phone wallet. Never throws. Reload after a success: the backend marks the
 * invoice paid a moment later, when the processor reports the payment.
 */
export async function takePayment(invoiceId: string): Promise<TakePaymentResult> {
  const kit = findCardKit();
  if (!kit) return { ok: false, msg: 'In-person payments need the latest app build.' };
  const isOnline = await network.read().then(isNetReachable, () => true);
  if (!isOnline) return { ok: false, msg: "You're offline — taking a payment needs a connection." };

  function failed(stage: string, reason: string, msg: string): TakePaymentResult {
    logger.logEvent('take_payment_fail', { invoiceId, stage, error: (reason || 'unknown').slice(0, 80) });
    return { ok: false, msg };
  }

  logger.logEvent('take_payment_start', { invoiceId });
  try {
    const payment = await preparePayment({ invoiceId });
    if (payment === 'already_paid') return { ok: true, alreadyPaid: true };
    if ('error' in payment) {
      return failed(
        'create',
        payment.error,
        humanizeDbError(payment.error, t('invoices.couldNotStartPayment')),
      );
    }

    await configureFor(payment, kit);
    const { error: unprepared } = await kit.prepareSheet({
      clientSecret: payment.clientSecret,
      merchantName: payment.businessName || 'Tavrel',
      merchantCountry: payment.merchantCountry || getCachedCountry() || 'AU',
    });
    if (unprepared) {
      return failed(
        'init',
        unprepared.message,
        humanizeDbError(unprepared, t('invoices.couldNotOpenPaymentSheet')),
      );
    }

    const { error } = await kit.presentSheet();
    if (error?.code === 'Canceled') return { ok: false, canceled: true, msg: 'Payment canceled.' };
    if (error) return failed('present', error.message, error.message || PAYMENT_FAILED);
    logger.logEvent('take_payment_success', { invoiceId });
    return { ok: true };
  } catch (failure) {
    return failed('exception', messageOf(failure), messageOf(failure) || PAYMENT_FAILED);
  }
}

/** The key and the account that `configureFor` last gave the kit. */
let configuredFor = '';

async function configureFor(payment: PreparedPayment, kit: CardKit): Promise<void> {
  const publishableKey = payment.publishableKey || buildSettings.cardsPublishableKey();
  const stripeAccountId = payment.stripeAccountId || undefined;
  const configuration = `${publishableKey}|${stripeAccountId ?? ''}`;
  if (configuration === configuredFor) return;
  await kit.configure({
    publishableKey,
    stripeAccountId,
    merchantIdentifier: buildSettings.walletMerchantId(),
  });
  configuredFor = configuration;
}
