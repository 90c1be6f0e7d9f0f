import { getCachedOnlinePaymentsOff } from '@/core/identity';
import { briefDay } from '@/i18n/dates';
import { t, type TextKey } from '@/i18n/messages';
import { getTaxConfig, taxName } from '@/i18n/tax';
import type { SendChannel } from '@/invoicing/sendChannels';
import type { UninvoicedJob } from '../day/closureData';
import type { DayClosureData } from '../day/useDayClosureData';
import { cardFeeOf, deliveryOf, hasEmail } from './reviewedJob';
import type { ReviewNotes } from './ReviewRow';

/** How the batch treats tax, for a business that charges it. */
export function taxHint({ profileTaxRegistered, profileCountry }: DayClosureData): string[] {
  if (!profileTaxRegistered) return [];
  const { taxInclusiveDefault } = getTaxConfig(profileCountry);
  const key = taxInclusiveDefault ? 'dayClosure.bulkTaxIncluded' : 'dayClosure.bulkTaxOnTop';
  return [t(key, { tax: taxName(profileCountry) })];
}

const DELIVERY_KEYS: Record<SendChannel, TextKey> = {
  both: 'client.invoiceDeliveryBoth',
  sms: 'client.invoiceDeliverySms',
  email: 'client.invoiceDeliveryEmail',
  share: 'dayClosure.notSentShort',
};

export function bulkNotesOn(
  job: UninvoicedJob,
  isCharge: boolean,
  business: DayClosureData & { canText: (clientId: string) => boolean },
): ReviewNotes {
  const { profileCountry: country, canText } = business;
  const shared = {
    date: job.scheduled_date ? briefDay(job.scheduled_date) : '',
    fee: cardFeeOf(job, {
      country,
      passFees: business.profileDefaultPassFees,
      canTakeCards: business.stripeConnected && !getCachedOnlinePaymentsOff(),
    }),
  };
  if (isCharge) return { ...shared, isUnreached: !hasEmail(job) };
  const delivery = deliveryOf(job, { country, accountDefault: business.profileInvoiceDelivery, canText });
  return { ...shared, delivery: t(DELIVERY_KEYS[delivery]), isUnreached: delivery === 'share' };
}
