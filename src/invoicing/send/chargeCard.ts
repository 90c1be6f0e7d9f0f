import { causeOf, messageOf } from '@/core/net';
import { withAuthRetry } from '@/core/session';
import { t, type TextKey } from '@/i18n/messages';
import { type ChargeRefusal, requestCharge } from '../charging/chargeCall';
import type { ChargeOutcome } from '../types';

const REFUSAL_TEXTS = new Map<string | undefined, TextKey>([
  ['card_payments_disabled', 'invoices.chargeErrCardsOff'],
  ['property_autopay_disabled', 'invoiceWizard.propertyAutopayOff'],
  ['property_billing_unavailable', 'invoiceWizard.propertyBillingUnavailable'],
]);

/** The server answered that it charged nothing. After any other error the invoice must not go back to draft. */
export class ChargeRefusedError extends Error {
  /** 401 makes `withAuthRetry` try again. */
  status?: number;

  constructor({ code, text }: ChargeRefusal) {
    const key = REFUSAL_TEXTS.get(code);
    super(key ? t(key) : (text ?? t('invoiceWizard.paymentDeclined')));
    if (code === 'not_authenticated') this.status = 401;
  }
}

/** Charges a saved invoice to the client's saved card or bank account. */
export const chargeCard = (jobId: string, invoiceId: string): Promise<ChargeOutcome> =>
  withAuthRetry(async () => {
    const result = await requestCharge(jobId, invoiceId);
    switch (result.outcome) {
      case 'already_paid':
        return { paymentStatus: 'succeeded' };
      case 'refused':
        return outcomeOfRefusal(result);
      case 'failed':
        throw new Error(messageOf(causeOf(result.failure)) || t('invoiceWizard.paymentFailedNetwork'));
      case 'succeeded':
      case 'processing':
      case 'unconfirmed':
        return { paymentStatus: result.outcome };
    }
  });

function outcomeOfRefusal(refusal: ChargeRefusal): ChargeOutcome {
  const { code } = refusal;
  if (code === 'race_condition') return { paymentStatus: 'processing', errorCode: code };
  if (
    code === 'setup_required' ||
    code === 'legacy_authority_invalid' ||
    code === 'authentication_required'
  ) {
    return { paymentStatus: 'failed', errorCode: code };
  }
  throw new ChargeRefusedError(refusal);
}
