import { getCachedUserId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { type JobLineColumns, linesToJobColumns } from '@/invoicing/lines/jobLines';
import { seriesGuardApplies } from '../day/seriesGuard';
import {
  fixedStartTime,
  firstVisitMinutes,
  seasonalTerms,
  selectedProperty,
  siteVisitOf,
  visitTemplate,
} from '../derived';
import { withNoteAddress } from '../moves';
import { endConditionToFields } from '@/jobs/fields/endCondition';
import type { BookingClient, Wizard, WizardState } from '../types';

/** What the owner has confirmed, copied so that what loads later doesn't change it. */
export interface Booking {
  businessId: string;
  /** The member who confirmed it. */
  userId: string | null;
  client: BookingClient;
  date: string;
  /** The service's name for the crew's notice. */
  serviceLabel: string;
  /** The accepted quote that is booked. Null for a season, which the server links to its quote. */
  quoteId: string | null;
  /** For a new series: the client's existing series as the wizard showed it, and the owner's choice. */
  series: {
    shown: WizardState['seriesCandidate'];
    state: WizardState['seriesCheck'];
    choice: WizardState['seriesChoice'];
  } | null;
  /** The job's row, without its id, quote and place in the day. */
  job: JobColumns;
}

type JobColumns = ReturnType<typeof jobColumns>;

export function bookingFrom(w: Wizard, businessId: string, client: BookingClient): Booking {
  const { date, serviceName, selectedQuoteId, seriesCandidate, seriesCheck, seriesChoice } = w.store.get();
  const isSiteVisit = !!siteVisitOf(w);
  const usesQuote = !isSiteVisit && !w.props.jobToReschedule && !seasonalTerms(w);
  return {
    businessId,
    userId: getCachedUserId(),
    client,
    date,
    serviceLabel: isSiteVisit ? t('siteVisit.serviceName') : serviceName,
    quoteId: usesQuote ? selectedQuoteId : null,
    series: seriesGuardApplies(w)
      ? { shown: seriesCandidate, state: seriesCheck, choice: seriesChoice }
      : null,
    job: jobColumns(w, businessId, client),
  };
}

function jobColumns(w: Wizard, businessId: string, client: BookingClient) {
  const { date, assignedTo } = w.store.get();
  const siteVisit = siteVisitOf(w);
  const place = placeColumns(w, client);
  const startTime = fixedStartTime(w);
  return {
    user_id: businessId,
    client_id: client.id,
    ...workColumns(w),
    ...seriesColumns(w),
    ...place,
    duration_minutes: firstVisitMinutes(w),
    scheduled_date: date,
    fixed_start_time: startTime,
    start_time: startTime,
    status: 'pending' as const,
    assigned_to: assignedTo,
    pass_fees_to_client: client.pass_fees ?? null,
    bill_to_invoice_id: w.props.extraForInvoice?.id ?? null,
    notes: composeNotes(w, place.location_address),
    ...(siteVisit && { quote_visit_id: siteVisit.quoteId }),
  };
}

function workColumns(w: Wizard): JobLineColumns & { service_type: string } {
  if (siteVisitOf(w)) {
    return { price: 0, service_type: t('siteVisit.serviceName'), extra_items: null, unit_line_items: null };
  }
  const { lines, serviceName } = w.store.get();
  const columns = linesToJobColumns(lines);
  return { ...columns, service_type: columns.service_type ?? serviceName };
}

function seriesColumns(w: Wizard) {
  const state = w.store.get();
  const isSiteVisit = !!siteVisitOf(w);
  const frequency = isSiteVisit || w.props.extraForInvoice ? null : state.frequency;
  const template = visitTemplate(w);
  return {
    frequency,
    ...endConditionToFields(isSiteVisit ? null : state.endCondition),
    ...(frequency && { visit_number: 1 }),
    ...(template && { recurring_items: template }),
  };
}

function placeColumns(w: Wizard, client: BookingClient) {
  const property = selectedProperty(w);
  const { lat = null, lng = null } = property ?? client;
  return {
    location_address: property?.address_text || client.address_text || null,
    ...(property && { property_id: property.id }),
    lat,
    lng,
  };
}

function composeNotes(w: Wizard, bookedAddress: string | null): string | null {
  const siteVisit = siteVisitOf(w);
  const heading = siteVisit && t('siteVisit.jobNote', { number: siteVisit.invoiceNumber ?? '' });
  const notes = withNoteAddress(w.store.get().notes.trim(), w.props.bushData?.address, bookedAddress);
  return [heading, notes].filter(Boolean).join('\n') || null;
}

export const jobRow = ({ job, quoteId }: Booking, id: string, sortOrder: number) => ({
  ...job,
  id,
  sort_order: sortOrder,
  ...(quoteId && { origin_quote_id: quoteId }),
});
