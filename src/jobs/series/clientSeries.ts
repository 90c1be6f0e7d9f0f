import { compareTexts } from '@/core/compareTexts';
import { fromCents } from '@/core/money';
import type { CachedJob } from '@/core/offline/caches';
import { t } from '@/i18n/messages';
import { normalizeFrequency } from '../frequencies';
import { nextVersion, type JobUpdate } from '../job';
import type { ReanchorIntent } from '../types';
import { isOpenVisit, hasNoBill, type PrepaidRow, type VisitRow } from '../visits';
import { serviceNameKey } from '../../../supabase/functions/_shared/serviceNameKey';

// Before a repeating job is booked: does the client have that series already?

export interface SeriesCandidate {
  /** The next visit of the series. */
  visit: VisitRow;
  /** "prepaid": the visit is billed or prepaid. "local": the phone is offline, or the visit has an unsent change. */
  reason: 'seasonal' | 'prepaid' | 'local' | 'ordinary';
  movable: boolean;
}

export interface SeriesCheck {
  candidate: SeriesCandidate | null;
  state: 'ready' | 'unknown';
  /** There was no network, so only the jobs cached on the phone were checked. */
  offline?: boolean;
}

/** The backend's visits of a client, with what the phone has booked or changed since. */
export function combineSeriesCheckRows(
  rows: readonly VisitRow[],
  cachedJobs: readonly CachedJob[],
  businessId: string,
  clientId: string,
): { rows: VisitRow[]; localIds: Set<string> } {
  const local = cachedJobs.filter(
    (job) =>
      (job.status === 'pending_sync' || job._dirty) &&
      // Home and the calendar cache their jobs without `user_id`.
      (job.user_id ?? businessId) === businessId &&
      job.client_id === clientId,
  );
  const localIds = new Set(local.map(({ id }) => id));
  return { rows: [...rows.filter(({ id }) => !localIds.has(id)), ...local], localIds };
}

export interface SeriesWork {
  /** If empty, any service matches. */
  service: string;
  /** Null for the client's own address. */
  propertyId: string | null;
}

export function findExistingSeries(
  rows: readonly VisitRow[],
  { service, propertyId }: SeriesWork,
  today: string,
  prepaid: readonly PrepaidRow[] = [],
  localIds?: ReadonlySet<string>,
): SeriesCandidate | null {
  const key = serviceNameKey(service);
  const [visit] = rows
    .filter(isOpenVisit)
    .filter((row) => row.scheduled_date >= today && normalizeFrequency(row.frequency))
    .filter((row) => (row.property_id ?? null) === propertyId)
    .filter((row) => !key || serviceNameKey(row.service_type) === key)
    .sort((a, b) => compareTexts(a.scheduled_date, b.scheduled_date) || compareTexts(a.id, b.id));
  if (!visit) return null;

  const held = (reason: SeriesCandidate['reason']) => ({ visit, reason, movable: false });
  const covers = (balance: PrepaidRow) =>
    serviceNameKey(balance.service_type) === key &&
    (visit.price ?? 0) <= fromCents(balance.price_per_visit_cents ?? 0);
  if (visit.seasonal_plan_id) return held('seasonal');
  if (!hasNoBill(visit) || prepaid.some(covers)) return held('prepaid');
  if (visit.status === 'pending_sync' || localIds?.has(visit.id)) return held('local');
  return { visit, reason: 'ordinary', movable: true };
}

/** Clears the confirmation that was sent for the old day. */
export const CLIENT_NOT_TOLD = { confirmation_sent_at: null, email_status: null, resend_message_id: null };

export interface SeriesDateMove {
  updates: JobUpdate & { updated_at: string };
  reanchor: ReanchorIntent;
}

/** The changes that move a series, from its next visit on. Throws a message for the user. */
export function buildSeriesDateMove(
  visit: VisitRow,
  businessId: string,
  newDate: string,
  sortOrder: number,
): SeriesDateMove {
  const { scheduled_date: originalDate, client_id: clientId, service_type: serviceType } = visit;
  const { price, duration_minutes: durationMinutes } = visit;
  const frequency = normalizeFrequency(visit.frequency);
  const hasFigures = typeof price === 'number' && typeof durationMinutes === 'number';
  if (!originalDate || !clientId || !serviceType || !frequency || !hasFigures) {
    throw new Error(t('quickAdd.seriesCheckUnavailable'));
  }
  return {
    updates: {
      scheduled_date: newDate,
      sort_order: sortOrder,
      ...CLIENT_NOT_TOLD,
      updated_at: nextVersion(visit.updated_at),
    },
    reanchor: {
      businessId,
      jobId: visit.id,
      clientId,
      serviceType,
      price,
      durationMinutes,
      frequency,
      newDate,
      originalDate,
      inheritTemplate: true,
      changed: ['scheduled_date', 'sort_order'],
    },
  };
}
