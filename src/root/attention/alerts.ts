import { amountWithCents, fromCents } from '@/core/money';
import { briefDay } from '@/i18n/dates';
import { t, tPlural, type PluralKey, type TextKey } from '@/i18n/messages';
import type { AlertKey, AttentionAlert } from '@/app/attention/alertStore';
import type { NeedsYouCounts } from '@/app/attention/counts';
import type { GoneVisit, StrayPayment } from '@/app/attention/bellNotices';

type Target = AttentionAlert['target'];

interface Details {
  isCrew: boolean;
  /** The first recent day with a job that is still to be finished. */
  oldestNotDone: string | null;
  isSetupDismissable: boolean;
  /** The client to whom the alert about failed texts leads. */
  smsClientId: string | null;
  /** The visits whose notice did not arrive, and the client of the first one. */
  lostNotices: string[];
  noticeClientId: string | null;
  goneVisits: GoneVisit[];
  unmatched: StrayPayment[];
}

const PAYMENTS: Target = { screen: 'JobHistory', params: { tab: 'payments' } };
const SENT_INVOICES: Target = { screen: 'JobHistory', params: { statusFilter: 'invoiced' } };
const SETUP: Target = { screen: 'SetupChecklist' };

/** What the bell lists, in this order. */
export function alertsFor(counts: NeedsYouCounts, details: Details): AttentionAlert[] {
  const { isCrew, oldestNotDone, isSetupDismissable, smsClientId, lostNotices, noticeClientId } = details;
  const day: Target = isCrew
    ? { screen: 'OperatorHome', params: oldestNotDone ? { date: oldestNotDone } : undefined }
    : { screen: 'Home', params: { openDayClosure: true } };
  return [
    counted('not_done', counts.notDone, 'phase10.notDone', day),
    counted('not_invoiced', counts.toInvoice, 'phase10.toInvoice', {
      screen: 'JobHistory',
      params: { statusFilter: 'unpaid' },
    }),
    counted('owed', counts.owed, 'phase10.owed', SENT_INVOICES),
    counted('declined', counts.declined, 'phase10.declined', SENT_INVOICES),
    counted('quotes', counts.quotes, 'phase10.quotes', { screen: 'Quotes' }),
    counted('seasonal', counts.seasonal, 'phase10.seasonal', {
      screen: 'Clients',
      params: { filter: 'seasonal' },
    }),
    counted('bank', counts.bank, 'phase10.bank', PAYMENTS),
    told('bank_broken', counts.bankBroken, 'phase10.bankBroken', PAYMENTS),
    told('bank_unavailable', counts.bankUnknown, 'phase10.bankUnavailable', PAYMENTS),
    told('payments_setup', counts.setup, 'phase10.setup', SETUP, {
      count: 1,
      dismissable: isSetupDismissable,
    }),
    told('payout', counts.payout, 'home.setupAutoPayoutTitle', SETUP, { count: 1 }),
    counted('email_undelivered', counts.bounced, 'phase10.bounced', SENT_INVOICES),
    told('email_status_unavailable', counts.bouncedUnknown, 'phase10.emailUnavailable', SENT_INVOICES),
    counted('notice_undelivered', counts.noticesLost, 'phase10.noticeBounced', messagesOf(noticeClientId), {
      dismissable: true,
      visitIds: lostNotices,
    }),
    counted('offline_notes', counts.offlineNotes, 'phase10.offlineNotes', { screen: 'BushJournal' }),
    counted('hours_requests', counts.hoursRequests, 'crewHours.requestsToReview', {
      screen: 'Timesheets',
      params: { tab: 'requests' },
    }),
    counted('sms_replies', counts.smsReplies, 'sms.bellReplies', { screen: 'ClientReplies' }),
    counted('sms_failed', counts.smsFailed, 'sms.bellFailed', messagesOf(smsClientId)),
    counts.visitsGone ? details.goneVisits.map(toldGone) : [],
    counts.strayPayments ? details.unmatched.map(toldStray) : [],
  ].flat();
}

const messagesOf = (clientId: string | null): Target =>
  clientId ? { screen: 'ClientDetails', params: { clientId, tab: 'messages' } } : { screen: 'Clients' };

const toldGone = ({ id, clientId, client, day, own }: GoneVisit): AttentionAlert => ({
  key: 'visit_gone',
  id,
  title: t('bell.visitGone', { client, date: briefDay(day), own }),
  count: 1,
  target: { screen: 'ClientDetails', params: { clientId } },
  dismissable: true,
});

const toldStray = ({ id, clientId, client, cents }: StrayPayment): AttentionAlert => ({
  key: 'stray_payment',
  id,
  title: t('bell.strayPayment', {
    client: client ?? t('term.client'),
    amount: amountWithCents(fromCents(cents)),
  }),
  count: 1,
  target: clientId ? { screen: 'ClientDetails', params: { clientId } } : PAYMENTS,
  dismissable: true,
});

const counted = (
  key: AlertKey,
  count: number,
  text: PluralKey,
  target: Target,
  more?: Partial<AttentionAlert>,
): AttentionAlert[] =>
  count > 0 ? [{ key, title: tPlural(text, count), count, target, dismissable: false, ...more }] : [];

const told = (
  key: AlertKey,
  isOn: number,
  text: TextKey,
  target: Target,
  more?: Partial<AttentionAlert>,
): AttentionAlert[] => (isOn ? [{ key, title: t(text), target, dismissable: false, ...more }] : []);
