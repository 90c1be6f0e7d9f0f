import type { Row } from '@/core/database';
import { round2Money } from '@/core/money';
import { isOneOf, OWED_INVOICE_STATUSES, SETTLED_STATES } from '@/core/states';
import { dayAndMonth } from '@/i18n/dates';
import { billingEmailOf } from '../../../supabase/functions/_shared/documents/records';
import { normaliseEmail } from '../emailStatus';
import type { SavedClient } from '../types';
import { amountOf } from '../../../supabase/functions/_shared/invoices/amountAsked';

type Job = Row<'jobs'>;

export interface EmailBounces {
  count: number;
  /** The day of the last visit whose e-mail bounced, in words. */
  lastDate: string | null;
}

type MailedJob = Pick<Job, 'email_status' | 'resend_message_id' | 'scheduled_date'> & {
  invoice: Pick<Row<'invoices'>, 'last_delivered_email'> | null;
  notices: Pick<Row<'email_queue'>, 'recipient' | 'provider_message_id'>[];
};

/** E-mails that bounced at a former address of the client don't count. */
export function emailBouncesOf(
  jobs: readonly MailedJob[],
  client: Pick<SavedClient, 'email' | 'invoice_email'>,
  locale: string,
): EmailBounces | null {
  const wentToFormer = ({ resend_message_id: id, notices, invoice }: MailedJob) => {
    const notice = id && notices.find(({ provider_message_id }) => provider_message_id === id);
    const [sentTo, address] = notice
      ? [notice.recipient, client.email]
      : [invoice?.last_delivered_email, billingEmailOf(client)];
    return !!sentTo && normaliseEmail(sentTo) !== normaliseEmail(address);
  };
  const days = jobs
    .filter((job) => job.email_status === 'bounced' && !wentToFormer(job))
    .map((job) => job.scheduled_date ?? '')
    .sort();
  return days.length ? { count: days.length, lastDate: dayAndMonth(days.at(-1)!, locale) || null } : null;
}

const sum = (amounts: (number | null)[]): number =>
  round2Money(amounts.reduce<number>((total, amount) => total + (amount ?? 0), 0));

/** `owed` is work without an invoice. Drafts, and invoices whose payment is settling, aren't counted. */
export const outstandingOf = (
  invoices: readonly Pick<Row<'invoices'>, 'status' | 'total_amount' | 'net_amount' | 'fees_passed'>[],
  owed: readonly Pick<Job, 'price'>[],
): number =>
  sum([
    ...invoices.filter(({ status }) => isOneOf(OWED_INVOICE_STATUSES, status)).map(amountOf),
    ...owed.map(({ price }) => price),
  ]);

export const lifetimeValueOf = (jobs: readonly Pick<Job, 'status' | 'payment_status' | 'price'>[]): number =>
  sum(
    jobs
      .filter((job) => job.status === 'completed' && isOneOf(SETTLED_STATES, job.payment_status))
      .map(({ price }) => price),
  );
