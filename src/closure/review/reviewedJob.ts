import { embeddedRow } from '@/core/embedded';
import { readStoredAmount } from '@/core/money';
import { bulkChannel, isTextablePhone, type SendChannel } from '@/invoicing/sendChannels';
import { billingEmailOf } from '../../../supabase/functions/_shared/documents/records';
import type { ContractForPrice } from '../../../supabase/functions/_shared/contracts/agreedPrice';
import { calculateInvoiceFee } from '../../../supabase/functions/_shared/fees/fees';
import { type SavedMoney, visitTerms } from '../../../supabase/functions/_shared/invoices/choices';
import type { UninvoicedJob } from '../day/closureData';

/** A finished job that is about to be billed. */
export type ReviewedJob = Omit<UninvoicedJob, 'clientId' | 'clients' | 'draft'> & {
  draft?: SavedMoney | null;
  clients: (Omit<BilledClient, 'contracts'> & { contracts?: ContractForPrice[] }) | null;
};

type BilledClient = NonNullable<UninvoicedJob['clients']>;

interface Delivery {
  country?: string;
  /** The business's `default_invoice_delivery` */
  accountDefault: string | null;
  /** Whether our number may text that client. */
  canText: (clientId: string) => boolean;
}

/** Whether invoices and receipts can be e-mailed to the job's client. */
export const hasEmail = ({ clients }: ReviewedJob): boolean => !!billingEmailOf(embeddedRow(clients));

/** How a batch sends this job's invoice. "share": the user must send it. */
export function deliveryOf(job: ReviewedJob, business: Delivery): SendChannel {
  const client = embeddedRow(job.clients);
  return bulkChannel({
    saved: client?.invoice_delivery,
    accountDefault: business.accountDefault,
    hasEmail: hasEmail(job),
    hasPhone: !!client && business.canText(client.id) && isTextablePhone(business.country, client.phone),
  });
}

interface Fees {
  country?: string;
  /** The business's `default_pass_fees` */
  passFees: boolean | null;
  canTakeCards: boolean;
}

/** The fee that a client who pays by card pays on top of the job's price. */
export function cardFeeOf(job: ReviewedJob, { country, passFees, canTakeCards }: Fees): number {
  const business = { country, default_pass_fees: passFees };
  return canTakeCards && visitTerms(job, job.draft, embeddedRow(job.clients), business).passFees
    ? calculateInvoiceFee(readStoredAmount(job.price), true, 'card', country).fee
    : 0;
}
