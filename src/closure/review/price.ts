import { promptDialog, toastError } from '@/core/dialogs';
import { embeddedRow } from '@/core/embedded';
import { getCachedBusinessId } from '@/core/identity';
import { moneyText, readTyped, round2Money, withLatinDigits } from '@/core/money';
import { t } from '@/i18n/messages';
import type { UnitLineItem } from '@/invoicing/lines/jobLines';
import type { JobUpdate } from '@/jobs/job';
import { updateJobsOnline } from '@/jobs/writes/writeOnline';
import type { ReviewedJob } from './reviewedJob';

/** Asks for another price of a finished job. Null: it stays as it is. */
export async function askPrice({ price, clients, service_type }: ReviewedJob): Promise<number | null> {
  const typed = await promptDialog({
    title: t('dayClosure.editPrice'),
    message: [embeddedRow(clients)?.name, service_type].filter(Boolean).join(' · '),
    defaultValue: moneyText(price),
    keyboardType: 'decimal-pad',
    confirmText: t('common.save'),
  });
  if (typed === null) return null;
  const wanted = round2Money(readTyped(withLatinDigits(typed)));
  if (!wanted) toastError(t('settings.validPrice'));
  return wanted && wanted !== price ? wanted : null;
}

/**
 * The columns with which a job of one line costs this. Its hours or bags stay as they were counted, and the rate follows: a
 * price is often only rounded.
 */
export function pricedAt({ unit_line_items }: ReviewedJob, price: number) {
  const [line] = (unit_line_items ?? []) as UnitLineItem[];
  if (!line) return { price };
  const unit_price = round2Money(price / line.quantity);
  return { price, unit_line_items: [{ ...line, unit_price, total: price }] };
}

/** Whether it was written. Once the job is billed, its price stays. */
export async function savePrice({ id, invoice_id }: ReviewedJob, columns: JobUpdate): Promise<boolean> {
  const saved = await updateJobsOnline([id], columns, (update) =>
    // The invoice in the review is a draft, until it is sent.
    (invoice_id ? update.match({ invoice_id, payment_status: 'unpaid' }) : update.is('invoice_id', null))
      .eq('user_id', getCachedBusinessId() ?? '')
      .is('bill_to_invoice_id', null),
  );
  return saved.length > 0;
}
