import { round2Money } from '@/core/money';
import { serviceNameKey } from '../../../supabase/functions/_shared/serviceNameKey';
import type { VisitRow } from '../visits';

/** The minutes that a job takes, as typed; null for anything but a whole number above 0. */
export function requiredJobLength(text: string): number | null {
  const minutes = /^[1-9]\d*$/.test(text.trim()) ? Number(text) : 0;
  return minutes && Number.isSafeInteger(minutes) ? minutes : null;
}

/** The length of a visit that moves without its series: its own or, if it has none, the typed one. */
export const rescheduledVisitLength = (stored?: number | null, required?: number | null): number | null =>
  [stored, required].find((minutes) => minutes && minutes > 0) ?? null;

type PastVisit = Pick<
  VisitRow,
  'service_type' | 'price' | 'duration_minutes' | 'extra_items' | 'unit_line_items'
>;

type UsualService = { service_type: string; price: number; duration_minutes: number };

/**
 * The service to suggest for a client without an open visit: that of the newest visit, at its price without extras.
 * Null if the last visits had different services, or if the newest has no usable price or length.
 */
export function bookingUsualService<Visit extends PastVisit>(
  hasPending: boolean,
  completed: readonly Visit[],
): (Visit & UsualService) | null {
  const [newest] = completed;
  if (hasPending || !newest) return null;
  const { service_type, price, duration_minutes } = newest;
  const units = newest.unit_line_items ?? [];
  const extras = newest.extra_items ?? [];
  if (!service_type?.trim() || typeof price !== 'number' || !duration_minutes || duration_minutes < 0)
    return null;
  if (completed.some((visit) => serviceNameKey(visit.service_type) !== serviceNameKey(service_type)))
    return null;
  if (!Array.isArray(units) || units.length || !Array.isArray(extras)) return null;

  const rest = extras.reduce<number>((left, extra) => left - priceOfExtra(extra), price);
  if (!Number.isFinite(rest) || round2Money(rest) < 0) return null;
  return { ...newest, service_type, duration_minutes, price: round2Money(rest) };
}

/** NaN if the price can't be read. */
function priceOfExtra(extra: unknown): number {
  const price = typeof extra === 'object' && extra !== null && 'price' in extra ? extra.price : null;
  const isFigure = typeof price === 'number' || (typeof price === 'string' && price.trim() !== '');
  return isFigure && Number(price) >= 0 ? Number(price) : NaN;
}
