/*
 * Turns the props a wizard is opened with into the first values of its state, without touching the
 * store. `prefilled` settles the quote and draft flags, then `ofMode` picks one source: a visit to
 * move, a preset client, or an offline note, in that order. The pieces are merged by object
 * spread, so where two set the same field, the later one wins.
 */
import { getBusinessToday } from '@/core/businessDay';
import { t } from '@/i18n/messages';
import { invoiceItemsToLineItems } from '@/invoicing/lines/invoiceLines';
import { jobToLineItems } from '@/invoicing/lines/jobLines';
import { canBookQuote } from '@/invoicing/quoteRules';
import { normalizeFrequency } from '@/jobs/frequencies';
import { storedManualJobTime } from '@/scheduling/locks/manualTime';
import { lastVisitDate } from '@/seasonal/schedule';
import type { SeasonalQuoteTerms } from '../../../supabase/functions/_shared/invoices/seasonTerms';
import { endConditionFromJob } from '@/jobs/fields/endCondition';
import type { QuickAddProps, QuoteToBook, WizardState } from '../types';

type Filling = Partial<WizardState>;

/** The state that follows from the wizard's mode, before anything is read or entered. */
export function prefilled(props: QuickAddProps): Filling {
  const { jobToReschedule, extraForInvoice, initialQuote, initialClient, bushData } = props;
  const { seasonalMode, startAsQuote } = props;
  const draftEligible = !(
    jobToReschedule ||
    extraForInvoice ||
    initialQuote?.seasonalTerms ||
    seasonalMode ||
    startAsQuote
  );
  // A preset client or a note leaves `draftEligible` as it is, but turns `draftOfferPending` off.
  return {
    draftEligible,
    draftOfferPending: draftEligible && !initialClient && !bushData,
    bushNoteId: bushData?.id || null,
    ...(startAsQuote && { isQuote: true }),
    ...(seasonalMode && { isQuote: true, isSeasonalQuote: true, seasonal: true }),
    ...ofMode(props),
  };
}

function ofMode(props: QuickAddProps): Filling {
  const { jobToReschedule, initialClient, extraForInvoice, bushData } = props;
  if (jobToReschedule) return ofVisit(jobToReschedule);
  if (initialClient) {
    // `ofWork` is spread last, so a quote's own notes replace the extra-work note.
    return {
      step: 'service',
      client: initialClient,
      selectedLocationId: props.initialPropertyId ?? props.initialQuote?.propertyId ?? null,
      ...(extraForInvoice && ofExtraWork(extraForInvoice)),
      ...ofWork(props),
    };
  }
  return bushData ? { notes: bushData.details ?? '', serviceName: bushData.service_type ?? '' } : {};
}

function ofVisit(job: NonNullable<QuickAddProps['jobToReschedule']>): Filling {
  // An empty `clientId` also falls through to `client_id`. With neither, `client` is null, though
  // the visit's other fields are still filled in.
  const id = job.clientId || ('client_id' in job && typeof job.client_id === 'string' ? job.client_id : null);
  const lockedTime = storedManualJobTime(job.fixed_start_time);
  // A length of 90 becomes '90', while 0 leaves the field empty. The date keeps only the part
  // before 'T', and a missing or empty one becomes the business's today.
  return {
    step: 'date',
    client: id
      ? { id, name: job.clientName || '', address_text: job.address, lat: job.lat, lng: job.lng }
      : null,
    serviceName: job.service_type || 'Mowing',
    lines: jobToLineItems(job),
    duration: job.duration_minutes > 0 ? String(job.duration_minutes) : '',
    notes: job.notes ?? '',
    manualTimeEnabled: !!lockedTime,
    manualTimeText: lockedTime ?? '',
    frequency: normalizeFrequency(job.frequency),
    endCondition: endConditionFromJob(job),
    assignedTo: job.assigned_to ?? null,
    date: job.scheduled_date?.split('T')[0] || getBusinessToday(),
  };
}

const ofExtraWork = ({ invoice_number: number }: NonNullable<QuickAddProps['extraForInvoice']>): Filling => ({
  isOneOff: true,
  frequency: null,
  notes: number ? t('quickAdd.extraWorkForInvoice', { number }) : t('quickAdd.extraWorkForExistingInvoice'),
});

function ofWork({ initialQuote: quote, initialLines = [], initialMinutes }: QuickAddProps): Filling {
  // A quote without items is passed over entirely: its id, notes and seasonal terms aren't used
  // either.
  if (!quote?.items.length) return ofLines(initialLines, initialMinutes);
  // A quote that is neither seasonal nor bookable still lends its items, but its id isn't
  // selected.
  return {
    ...ofLines(quote.items, quote.minutes),
    selectedQuoteId: quote.seasonalTerms || canBookQuote(quote) ? quote.id : null,
    ...(quote.notes && { notes: quote.notes }),
    ...(quote.seasonalTerms && ofSeason(quote.seasonalTerms)),
  };
}

const ofLines = (items: QuoteToBook['items'], minutes?: number | null): Filling => ({
  duration: minutes ? String(minutes) : '',
  serviceName: items[0]?.description ?? '',
  lines: invoiceItemsToLineItems(items),
});

/**
 * Spread after `ofLines`, so `service_type` replaces the name taken from the first item. Without
 * an end date, the finish is worked out from the start, the frequency and the number of visits.
 */
const ofSeason = (terms: SeasonalQuoteTerms): Filling => ({
  serviceName: terms.service_type,
  frequency: normalizeFrequency(terms.frequency),
  endCondition: { type: 'after_visits', value: terms.total_visits },
  seasonal: true,
  billingDay: terms.billing_day,
  date: terms.start_date,
  finish: terms.end_date ?? lastVisitDate(terms.start_date, terms.frequency, terms.total_visits),
});
