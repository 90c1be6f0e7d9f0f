import { getIsoDateInTz, resolveBusinessTz } from '@/core/businessDay';
import { Colors } from '@/app/ui/theme';
import { type Embedded, embeddedRow } from '@/core/embedded';
import type { ShownStatus, PaymentStatus } from '@/core/states';
import { t, tPlural, type TextKey } from '@/i18n/messages';
import type { ShownInvoice } from '@/invoicing/sheetEntries';
import { wasSkipped } from '@/jobs/status';
import { otherInvoiceOf } from '@/jobs/toInvoice';
import { isBegun } from '@/jobs/times/steps';
import { daysBetween } from '../../../supabase/functions/_shared/businessDay';
import { isOverdue } from '../../../supabase/functions/_shared/invoices/dueDays';

export type CardState =
  | 'pending'
  | 'on_site'
  | 'skipped'
  | 'to_invoice'
  | 'created'
  | 'invoiced'
  | 'owed'
  | 'voided'
  | 'processing'
  | 'failed'
  | 'paid'
  | 'prepaid'
  | 'no_invoice'
  | 'refund_pending'
  | 'refunded'
  | 'disputed'
  | 'quote_booked'
  | 'quote_accepted'
  | 'agreement_book'
  | 'agreement_active'
  | 'agreement_ended';

/** What a card's main button does; the card's host carries it out. */
export type CardAction =
  | 'restore'
  | 'charge'
  | 'done'
  | 'done_invoice'
  | 'invoice'
  | 'view_invoice'
  | 'send'
  | 'schedule'
  | 'book';

export type CardTone = 'amber' | 'stripe' | 'danger' | 'green' | 'blue';

/** The state of a piece of work, as its cards show it. */
export interface CardStatus {
  state: CardState;
  label: string;
  subLabel?: string;
  badgeColor: string;
  /** The colour behind a closed job's `FullCard`. */
  tint?: string;
  strikethrough: boolean;
  primary: CardAction | null;
  /** Without it, the card uses a text of its own. */
  primaryLabel?: string;
  primaryTone?: CardTone;
  primaryOutline?: boolean;
  /** The action on the left, which a swipe to the right uncovers. */
  swipeLeft: 'restore' | 'paid' | null;
  /** Uncovered on the right side. */
  swipeRight: 'delete' | null;
}

/** What the status is read from. Loaders add the invoice and `has_authority` to the job. */
export interface CardJob {
  status?: ShownStatus | null;
  payment_status?: PaymentStatus | null;
  skip_reason?: string | null;
  started_at?: string | null;
  completed_at?: string | null;
  scheduled_date?: string | null;
  quote_visit_id?: string | null;
  bill_to_invoice_id?: string | null;
  price?: number | string | null;
  stripe_payment_intent_id?: string | null;
  /** The client's saved card or bank account can be charged. */
  has_authority?: boolean | null;
  invoice?: Embedded<ShownInvoice>;
}

/** `tzid` is the business's zone, in which an invoice becomes overdue. */
export function getJobCardStatus(job: CardJob, tzid?: string | null): CardStatus {
  if (wasSkipped(job)) return skipped(job);
  if (job.status !== 'completed') return open(job);
  if (job.quote_visit_id) {
    return { ...settled('no_invoice', 'siteVisit.visited'), subLabel: t('siteVisit.tag') };
  }
  const { successSoft, accent, infoBg, danger, dangerBg, warningText, warningBg } = Colors;
  const payment = job.payment_status ?? 'unpaid';
  switch (payment) {
    case 'paid':
    case 'prepaid':
      return settled(payment, `jobCard.status.${payment}`, successSoft);
    case 'no_invoice':
      return settled('no_invoice', `jobCard.status.${otherInvoiceOf(job) ? 'addedToInvoice' : 'noInvoice'}`);
    case 'processing': {
      const isPageOpen = !!payNowPageLock(job)?.until;
      return settled('processing', `jobCard.status.${isPageOpen ? 'opened' : 'processing'}`, accent, infoBg);
    }
    case 'refund_pending':
      return settled('refund_pending', 'jobCard.status.refunding', warningText, warningBg);
    case 'refunded':
    case 'disputed':
      return settled(payment, `jobCard.status.${payment}`, danger, dangerBg);
    case 'failed':
      return {
        ...settled('failed', 'jobCard.status.declined', danger, dangerBg),
        ...(isChargeable(job)
          ? button('charge', 'jobCard.retryCharge', 'danger')
          : button('invoice', 'jobCard.reviewInvoice', 'danger')),
        swipeLeft: 'paid',
      };
    case 'invoiced':
      return { ...invoiced(job, tzid), swipeLeft: 'paid' };
    // Also for states that only a newer backend knows.
    case 'unpaid':
    default:
      return toInvoice(job);
  }
}

const skipped = ({ skip_reason, payment_status }: CardJob): CardStatus => ({
  state: 'skipped',
  label: t('jobCard.status.skipped'),
  subLabel:
    [
      skip_reason && skipReasonLabel(skip_reason),
      (payment_status === 'invoiced' || payment_status === 'paid') && t(`jobCard.status.${payment_status}`),
    ]
      .filter(Boolean)
      .join(' · ') || undefined,
  badgeColor: Colors.warningText,
  tint: Colors.warningBg,
  strikethrough: true,
  ...button('restore', 'common.undo', 'amber', true),
  swipeLeft: 'restore',
  swipeRight: 'delete',
});

function open(job: CardJob): CardStatus {
  const isOnSite = isBegun(job) && !job.completed_at;
  return {
    state: isOnSite ? 'on_site' : 'pending',
    label: t(`jobCard.status.${isOnSite ? 'onSite' : 'pending'}`),
    subLabel: addsToInvoice(job),
    badgeColor: isOnSite ? Colors.success : Colors.textSecondary,
    strikethrough: false,
    ...(isChargeable(job) ? button('charge', 'jobCard.charge', 'stripe') : { primary: 'done_invoice' }),
    swipeLeft: null,
    swipeRight: 'delete',
  };
}

/** The status of finished work. Callers add what is left to do. */
const settled = (
  state: CardState,
  labelKey: TextKey,
  badgeColor = Colors.textSecondary,
  tint = Colors.successBg,
): CardStatus => ({
  state,
  label: t(labelKey),
  badgeColor,
  tint,
  strikethrough: true,
  primary: null,
  swipeLeft: null,
  swipeRight: null,
});

const button = (primary: CardAction, labelKey: TextKey, primaryTone: CardTone, primaryOutline = false) => ({
  primary,
  primaryLabel: t(labelKey),
  primaryTone,
  primaryOutline,
});

function toInvoice(job: CardJob): CardStatus {
  const reviewKey = job.bill_to_invoice_id ? 'jobCard.status.addToInvoice' : 'jobCard.reviewInvoice';
  return {
    ...settled('to_invoice', 'invoices.toInvoice', Colors.warningText),
    subLabel: addsToInvoice(job),
    ...(isChargeable(job)
      ? button('charge', 'jobCard.charge', 'stripe')
      : button('invoice', reviewKey, 'green')),
    swipeLeft: 'paid',
  };
}

function invoiced(job: CardJob, tzid?: string | null): CardStatus {
  const { textMuted, infoBg, danger, dangerBg, primary } = Colors;
  const invoice = embeddedRow(job.invoice);
  if (invoice?.status === 'void') {
    return {
      ...settled('voided', 'jobCard.status.voided', textMuted),
      ...button('invoice', 'jobCard.reviewInvoice', 'green'),
    };
  }
  if (invoice?.status === 'draft') {
    return {
      ...settled('created', 'jobCard.status.draft', textMuted, infoBg),
      ...button('view_invoice', 'jobCard.finishInvoice', 'blue', true),
    };
  }
  const today = getIsoDateInTz(resolveBusinessTz(tzid), new Date());
  const days = invoice?.due_date && isOverdue(invoice, today) ? daysBetween(invoice.due_date, today) : 0;
  return days > 0
    ? {
        ...settled('owed', 'jobCard.status.overdue', danger, dangerBg),
        subLabel: tPlural('jobCard.overdue', days, { days }),
        ...button('view_invoice', 'jobCard.viewInvoice', 'blue', true),
      }
    : {
        ...settled('invoiced', 'jobCard.status.invoiced', primary, infoBg),
        ...button('view_invoice', 'jobCard.invoicedView', 'blue', true),
      };
}

/** A visit to write a quote is never charged. */
const isChargeable = ({ has_authority, quote_visit_id }: CardJob) => !!has_authority && !quote_visit_id;

const addsToInvoice = ({ bill_to_invoice_id }: CardJob) =>
  bill_to_invoice_id ? t('jobCard.status.addsToInvoice') : undefined;

/**
 * The payment page of this job's "processing" invoice, if the client was sent to the page and hasn't paid there yet.
 * Otherwise null. `until` is when the page closes, in milliseconds, or null if it has closed.
 */
export function payNowPageLock(job: CardJob): { until: number | null } | null {
  const invoice = embeddedRow(job.invoice);
  if (invoice?.status !== 'processing' || !invoice.checkout_session_id) return null;
  if (invoice.stripe_payment_intent_id) return null; // the client has paid there
  const payment = job.stripe_payment_intent_id;
  if (payment && payment !== invoice.replaced_payment_intent_id) return null;
  const until = Date.parse(invoice.checkout_expires_at ?? '');
  return { until: until > Date.now() ? until : null };
}

const SKIP_REASON_KEYS = new Map<string, TextKey>([
  ['Not Available', 'jobCard.skipReasons.notAvailable'],
  ['Not Needed', 'jobCard.skipReasons.notNeeded'],
  ['No Access', 'jobCard.skipReasons.noAccess'],
  ['Weather', 'jobCard.skipReasons.weather'],
  ['Client Request', 'jobCard.skipReasons.clientRequest'],
]);

/** The values to offer for a job's `skip_reason`, in this order. */
export const SKIP_REASONS: readonly string[] = [...SKIP_REASON_KEYS.keys()];

export function skipReasonLabel(stored: string): string {
  const key = SKIP_REASON_KEYS.get(stored);
  return key ? t(key) : stored;
}

const WARNING_KEYS = new Map<string, TextKey>([
  ['before_workday', 'manualTime.beforeWorkday'],
  ['cannot_reach_pin', 'manualTime.cannotReachPin'],
  ['after_closing', 'manualTime.afterClosing'],
  ['past_time', 'manualTime.pastTime'],
  ['travel_unknown', 'manualTime.travelUnknown'],
]);

interface Warning {
  /** A code of `RunDiagnostic`. */
  code: string;
  minutes?: number;
  lacksHome?: boolean;
}

export const scheduleWarning = ({ code, minutes = 0, lacksHome }: Warning): string =>
  lacksHome
    ? t('manualTime.homeUnknown')
    : t(WARNING_KEYS.get(code) ?? 'manualTime.checkSchedule', { mins: Math.ceil(Math.abs(minutes)) });

export const hasScheduleConflict = (found?: readonly Warning[] | null): boolean =>
  !!found?.some(({ code }) => code !== 'travel_unknown');
