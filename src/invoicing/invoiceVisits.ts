import { Temporal } from 'temporal-polyfill';
import { compareTexts } from '@/core/compareTexts';
import { toCents } from '@/core/money';
import { isOpenVisit, hasNoBill, type PrepaidRow, type VisitRow } from '@/jobs/visits';
import { serviceNameKey } from '../../supabase/functions/_shared/serviceNameKey';

// Which visit a new invoice is for, and what to offer once it is sent.

export const HOURS_AHEAD = 48;

/** A prepaid balance without a price covers any visit of its service. */
const prepaidCoversInvoiceVisit = (visit: VisitRow, prepaid: readonly PrepaidRow[]): boolean =>
  prepaid.some(
    ({ used_visits = 0, total_visits = 0, service_type, price_per_visit_cents }) =>
      used_visits < total_visits &&
      (!visit.service_type || service_type === visit.service_type) &&
      toCents(visit.price) <= (price_per_visit_cents ?? Infinity),
  );

/** The visits that an invoice could be for: those coming up, then the overdue, then the completed ones. */
export function rankInvoiceVisits<Row extends VisitRow>(
  rows: readonly Row[],
  nowIso: string,
  tzid: string,
  prepaid: readonly PrepaidRow[] = [],
): Row[] {
  const now = unlessInvalid(() => Temporal.Instant.from(nowIso).toZonedDateTimeISO(tzid));
  if (!now) return [];
  return rows
    .filter((row) => !row.archived && !row.seasonal_plan_id && hasNoBill(row))
    .filter((row) => !prepaidCoversInvoiceVisit(row, prepaid))
    .flatMap((row) => {
      const rank = rankOf(row, now);
      return rank ? [{ row, ...rank }] : [];
    })
    .sort((a, b) => a.tier - b.tier || a.order - b.order || compareTexts(a.row.id, b.row.id))
    .map(({ row }) => row);
}

function rankOf(visit: VisitRow, now: Temporal.ZonedDateTime): { tier: number; order: number } | null {
  const start = unlessInvalid(() =>
    Temporal.PlainDate.from(visit.scheduled_date ?? '').toZonedDateTime({
      timeZone: now.timeZoneId,
      plainTime: visit.start_time || undefined,
    }),
  );
  if (!start) return null;
  const time = start.epochMilliseconds;
  if (visit.status === 'completed') return { tier: 2, order: -time };
  if (visit.status !== 'pending') return null;
  if (time < now.startOfDay().epochMilliseconds) return { tier: 1, order: -time };
  return time <= now.add({ hours: HOURS_AHEAD }).epochMilliseconds ? { tier: 0, order: time } : null;
}

function unlessInvalid(read: () => Temporal.ZonedDateTime): Temporal.ZonedDateTime | null {
  try {
    return read();
  } catch {
    return null;
  }
}

/** The first of `rankInvoiceVisits`. `clear`: it is the only one. */
export function chooseInvoiceVisit<Row extends VisitRow>(
  ...lookup: Parameters<typeof rankInvoiceVisits<Row>>
): { visit: Row; clear: boolean; eligibleCount: number } | null {
  const ranked = rankInvoiceVisits(...lookup);
  const [visit] = ranked;
  return visit ? { visit, clear: ranked.length === 1, eligibleCount: ranked.length } : null;
}

const AFTER_ALL_TIMES = '99:99';

/**
 * The client's next visit of this service that can be moved to another day. `rows` are the visits from today on.
 * `propertyId` is null for the client's own address, and undefined for any address.
 */
export function resolveFutureVisit<Row extends VisitRow>(
  rows: readonly Row[],
  service?: string | null,
  propertyId?: string | null,
): { nextVisit: Row | null; hasFutureVisit: boolean } {
  const key = serviceNameKey(service);
  const future = rows
    .filter(isOpenVisit)
    .sort(
      (a, b) =>
        compareTexts(a.scheduled_date, b.scheduled_date) ||
        compareTexts(a.start_time || AFTER_ALL_TIMES, b.start_time || AFTER_ALL_TIMES) ||
        compareTexts(a.id, b.id),
    );
  const nextVisit = future
    .filter((row) => propertyId === undefined || (row.property_id ?? null) === propertyId)
    .find(
      (row) =>
        key && row.status === 'pending' && !row.seasonal_plan_id && serviceNameKey(row.service_type) === key,
    );
  return { nextVisit: nextVisit ?? null, hasFutureVisit: future.length > 0 };
}

export const canOfferRebook = (hasFutureVisit: boolean, recurs: boolean): boolean =>
  !hasFutureVisit && !recurs;

export const canOfferReschedule = (hasNextVisit: boolean, recurs: boolean): boolean =>
  hasNextVisit && !recurs;
