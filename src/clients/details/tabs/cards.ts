import { amountWithCents } from '@/core/money';
import { dayAndMonth } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { canBookQuote } from '@/invoicing/quoteRules';
import { couldReachNobody } from '@/invoicing/sendChannels';
import type { QuoteBooking } from '@/invoicing/quotes/quoteBookings';
import { Colors } from '@/app/ui/theme';
import {
  fromClientJob,
  fromInvoiceRow,
  fromQuote,
  fromStandaloneInvoice,
  type WorkItem,
} from '@/run/cards/workItem';
import type { SavedClient } from '../../types';
import { clientInvoiceCardRecord, type ClientInvoice } from '../data/clientInvoices';
import type { ClientJob, ClientQuote } from '../data/types';

// The contents of the cards on the client's tabs. Crew can't open this page, so all cards show their amounts.

/** The job that was booked from an accepted quote. Jobs that only copy an open quote's lines don't count. */
export const bookingOf = (
  quote: ClientQuote,
  bookings: ReadonlyMap<string, QuoteBooking>,
): QuoteBooking | undefined => (canBookQuote(quote) ? bookings.get(quote.id) : undefined);

export function quoteCard(quote: ClientQuote, client: SavedClient, booking?: QuoteBooking): WorkItem {
  const card = fromQuote(
    { ...quote, client_name: client.name, client_address: client.address_text },
    !!booking,
  );
  return {
    ...card,
    service: t('client.quoteNumber', { number: quote.invoice_number ?? '' }),
    whenText: booking?.scheduledDate
      ? t('quotes.bookedOn', { date: dayAndMonth(booking.scheduledDate) })
      : card.whenText,
    amountText: amountWithCents(quote.total_amount ?? 0),
  };
}

export function pendingJobCard(job: ClientJob, client: SavedClient): WorkItem {
  const card = fromClientJob(job, client.name || t('quotes.unknownClient'), client.address_text);
  return {
    ...card,
    status: { ...card.status, primary: 'schedule', primaryLabel: t('jobCard.overflow.editJob') },
  };
}

export const completedJobCard = (job: ClientJob, client: SavedClient): WorkItem =>
  fromInvoiceRow({ ...job, clientName: client.name, address: client.address_text });

export function invoiceCard(invoice: ClientInvoice, client: SavedClient): WorkItem {
  const card = fromStandaloneInvoice(clientInvoiceCardRecord(invoice, client, t('term.invoice')));
  if (couldReachNobody(invoice)) {
    const send = { primary: 'send', primaryLabel: t('invoices.sheet.sendInvoice') } as const;
    return { ...card, status: { ...card.status, ...send } };
  }
  if (invoice.status !== 'void') return card;
  return {
    ...card,
    status: {
      state: 'voided',
      label: t('jobCard.status.voided'),
      badgeColor: Colors.textSecondary,
      strikethrough: true,
      primary: null,
      swipeLeft: null,
      swipeRight: null,
    },
  };
}
