/*
 * Builds what the portal shows for one e-mail address. `fetchPortal` finds the matching clients,
 * reads their documents, their visits and the days since which businesses have written, and groups
 * the clients by business. The helpers then turn each client's rows into display text in the
 * reader's language, using the business's country and calendar day. They read nothing from the
 * database themselves, so a new detail on the page has to be added to the queries in `fetchPortal`
 * first.
 */
import { businessDayOf } from '../_shared/businessDay.ts';
import { type PaymentContext, hasProcessor } from '../_shared/cards/processor.ts';
import { hasAutopay } from '../_shared/cards/setup.ts';
import { whyNotOnline } from '../_shared/cards/terms.ts';
import type { Row } from '../_shared/database.ts';
import { totalOf } from '../_shared/documents/amounts.ts';
import { canAccept, invoiceStateOf } from '../_shared/documents/document.ts';
import { logoUrlOf } from '../_shared/documents/logo.ts';
import {
  type Business,
  businessNameOf,
  type Client,
  type Invoice,
  fetchBusiness,
  unmatchedOf,
} from '../_shared/documents/records.ts';
import { trimmed, type Formatters, formattersFor } from '../_shared/documents/formatters.ts';
import { isBankDebit } from '../_shared/fees/fees.ts';
import type { Language } from '../_shared/language.ts';
import { lockedTimeOf } from '../_shared/mail/notices.ts';
import { fromCents } from '../_shared/money.ts';
import { spokenTimes } from '../_shared/sms/wording.ts';
import { clientDateLocaleTag } from '../_shared/templates/dates.ts';
import { serviceIn } from '../_shared/templates/standard.ts';
import type {
  OwedStanding,
  PaidStanding,
  PortalAutopay,
  PortalBusiness,
  PortalClient,
  PortalInvoice,
  PortalVisit,
} from './wire.ts';

type ClientRow = Pick<Client, 'id' | 'user_id' | 'name'> & {
  archived: boolean;
  business: Business;
  payment_authorities: Row<'payment_authorities'> | null;
};

/** Only the columns that the page needs: a business could break the page with long texts in the others. */
const SHOWN = [
  'id',
  'client_id',
  'type',
  'status',
  'invoice_number',
  'share_token',
  'total_amount',
  'net_amount',
  'fees_passed',
  'issue_date',
  'due_date',
  'valid_until',
  'seasonal_plan_id',
  'accepted_at',
  'processing_at',
  'paid_at',
  'stripe_payment_intent_id',
  'created_at',
] as const satisfies (keyof Invoice)[];

/**
 * A name added to `SHOWN` extends both this type and the query. The two joined lists are typed by
 * hand and have to match the `select` in `fetchPortal`.
 */
type InvoiceRow = Pick<Invoice, (typeof SHOWN)[number]> & {
  card_payments: Parameters<typeof unmatchedOf>[0];
  invoice_refunds: Pick<Row<'invoice_refunds'>, 'amount'>[];
};

/** A row that `visits_to_clients` returns. */
interface VisitRow {
  id: string;
  client_id: string;
  scheduled_date: string;
  fixed_start_time: string | null;
  told_arrival: string | null;
  service_type: string | null;
  address: string | null;
}

export async function fetchPortal(
  cards: PaymentContext,
  p_email: string,
  { language, opened = [] }: { language: Language; opened?: string[] },
): Promise<PortalBusiness[]> {
  const { server } = cards;
  const found = await server
    .rpc('portal_clients', { p_email, p_opened: opened })
    .select('id, user_id, name, archived, payment_authorities(*, autopay_state)')
    .order('name')
    .order('id')
    .throwOnError();
  // `Promise.all` keeps the order of its input, so the clients stay sorted by name and then id.
  const clients = await Promise.all(
    found.data.map(async (client) => ({
      ...client,
      business: await fetchBusiness(server, client.user_id),
    })),
  );
  const p_client_ids = clients.map(({ id }) => id);
  // The filter on the refunds' status narrows only the joined list. An invoice without a
  // successful refund still comes back, with an empty list.
  const documents = server
    .rpc('documents_of_clients', { p_client_ids })
    .select<string, InvoiceRow>(
      `${SHOWN.join()}, card_payments(amount_cents, is_unmatched, is_sorted_out), invoice_refunds(amount)`,
    )
    .eq('invoice_refunds.status', 'succeeded');
  const ahead = server.rpc('visits_to_clients', { p_client_ids });
  const told = server.from('told_addresses').select('user_id, since').eq('email', p_email);
  const [{ data: invoices }, { data: visits }, { data: firsts }] = await Promise.all([
    documents.throwOnError(),
    ahead.throwOnError(),
    told.throwOnError(),
  ]);
  const sinceOf = new Map(firsts.map(({ user_id, since }) => [user_id, new Date(since)]));

  const businesses = new Map<string, PortalBusiness>();
  for (const client of clients) {
    const { business } = client;
    const words = formattersFor(business.country, language);
    // The first client of a business creates its entry and later ones add to the same `clients`
    // array. Without a row in `told_addresses`, `since` falls back to today.
    const known = businesses.get(business.id) ?? {
      id: business.id,
      name: businessNameOf(business),
      phone: trimmed(business.phone) || null,
      since: words.day(businessDayOf(business, sinceOf.get(business.id))),
      logo: logoUrlOf(server, business),
      clients: [],
    };
    businesses.set(business.id, known);
    const isOwn = ({ client_id }: { client_id: string | null }) => client_id === client.id;
    known.clients.push({
      id: client.id,
      name: client.name,
      ...documentsOf(client, invoices.filter(isOwn), words),
      visits: visitsOf(visits.filter(isOwn), business, language),
      autopay: autopayOf(cards, client, words),
    });
  }
  // Clients with something to pay come first: among many they would be overlooked.
  for (const { clients: all } of businesses.values())
    all.sort((a, b) => Number(!a.owed.length) - Number(!b.owed.length));
  return [...businesses.values()].toSorted((a, b) => a.name.localeCompare(b.name));
}

/**
 * Typed as plain strings so that `includes` accepts an invoice's status as well as a standing,
 * while `satisfies` still checks the spelling.
 */
const PAID: string[] = ['paid', 'refunded', 'disputed', 'paid_again'] satisfies PaidStanding[];

function documentsOf(
  { business }: ClientRow,
  rows: InvoiceRow[],
  words: Formatters,
): Pick<PortalClient, 'owed' | 'paid' | 'quotes'> {
  // Days are counted on the business's calendar, so an invoice turns overdue by its day and not by
  // the server's or the reader's.
  const today = businessDayOf(business);
  const dayOf = (moment: string) => businessDayOf(business, new Date(moment));
  const dated = (day: string | null) => day && words.day(day);
  const documentOf = (invoice: InvoiceRow) => ({
    id: invoice.id,
    date: words.day(invoice.issue_date ?? dayOf(invoice.created_at)),
    amount: words.money(totalOf(invoice, business)),
    token: invoice.share_token,
  });

  const invoices = rows
    .filter(({ type }) => type === 'invoice')
    .map((invoice): PortalInvoice => {
      const state = invoiceStateOf({ invoice, unmatched: unmatchedOf(invoice.card_payments) }, today);
      const paidOn = invoice.paid_at && dayOf(invoice.paid_at);
      const refunded = invoice.invoice_refunds.reduce((sum, { amount }) => sum + amount, 0);
      // A paid invoice isn't owed, even if another payment for it still has to be sorted out.
      const unsettled = PAID.includes(invoice.status) ? 'paid_again' : 'ask_first';
      // An unmatched payment on a void invoice gives `ask_first`, which lists it as owed; on a
      // paid invoice it gives `paid_again`, which lists it as paid. Any other state is passed on
      // as it is.
      const standing = state === 'unmatched' ? unsettled : (state as OwedStanding | PaidStanding);
      return {
        ...documentOf(invoice),
        number: invoice.invoice_number === null ? '' : `INV-${invoice.invoice_number}`,
        standing,
        day: dated(PAID.includes(standing) ? paidOn : invoice.due_date),
        refunded: state === 'paid' && refunded > 0 ? words.money(refunded) : null,
      };
    });
  // Every invoice lands in exactly one of the two lists, as both test the same standing. For
  // quotes, `quote_meta` is given as null because `SHOWN` leaves that column out.
  return {
    owed: invoices.filter(({ standing }) => !PAID.includes(standing)),
    paid: invoices.filter(({ standing }) => PAID.includes(standing)),
    quotes: rows
      // `documents_of_clients` already leaves out quotes for a season that should have begun.
      .filter((quote) => canAccept({ ...quote, quote_meta: null }, today))
      .map((quote) => ({
        ...documentOf(quote),
        number: quote.invoice_number === null ? '' : `#${quote.invoice_number}`,
        validUntil: dated(quote.valid_until),
      })),
  };
}

function visitsOf(rows: VisitRow[], { country }: Business, language: Language): PortalVisit[] {
  const locale = clientDateLocaleTag(country);
  // A date without a time is parsed as midnight UTC, so it has to be formatted in UTC too. In a
  // zone behind UTC, 2040-04-11 would show as 10 April. English takes the country's locale;
  // another language uses its own code.
  const days = new Intl.DateTimeFormat(language === 'en' ? locale : language, {
    dateStyle: 'full',
    timeZone: 'UTC',
  });
  return rows.map((visit) => {
    // A fixed time goes before the arrival the client was told. With neither, the visit shows
    // without a time.
    const time = lockedTimeOf(visit) ?? visit.told_arrival;
    return {
      id: visit.id,
      day: days.format(new Date(visit.scheduled_date)),
      time: time && spokenTimes(time, locale),
      service: serviceIn(language, trimmed(visit.service_type)) || null,
      address: trimmed(visit.address) || null,
    };
  });
}

function autopayOf(
  { env }: PaymentContext,
  { archived, business, payment_authorities: authority }: ClientRow,
  { money }: Formatters,
): PortalAutopay {
  const isOffered = hasProcessor(env) && !whyNotOnline(business);
  // The client has to be active and without AutoPay in force, and the business able to take
  // payments online. This is worked out before the cases below, as a stopped client may set it up
  // again.
  const canSetUp = isOffered && !archived && !(authority && hasAutopay(authority));
  // Comes before the check for `off`, so that a client who stopped AutoPay reads that they did so,
  // whatever the computed state is.
  if (authority?.paused_by === 'client') return { state: 'stopped', method: null, limit: null, canSetUp };
  if (!authority || authority.autopay_state === 'off')
    return { state: 'off', method: null, limit: null, canSetUp };
  // AutoPay that is on still shows as paused while the business can't take payments online. A
  // missing maximum means there is no limit to show; 20,000 cents become $200.00.
  const { autopay_state, brand, card_name, last4, max_amount_cents } = authority;
  return {
    state: autopay_state === 'on' && isOffered ? 'on' : 'paused',
    method: { kind: isBankDebit(brand) ? 'bank' : 'card', brand: card_name, last4 },
    limit: max_amount_cents === null ? null : money(fromCents(max_amount_cents)),
    canSetUp,
  };
}
