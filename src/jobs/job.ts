import { USUAL_MINUTES } from '../../supabase/functions/_shared/minutesOrUsual';
import { toDateKey } from '@/core/businessDay';
import type { ColumnsOf, Database } from '@/core/database';
import { isSameJson } from '@/core/json';
import type { CachedJob } from '@/core/offline/caches';
import { CLOSED_STATUSES, MONEY_COMMITTED_STATES, NOTHING_PAID_STATES } from '@/core/states';
import { t } from '@/i18n/messages';
import { timerCheckAfterMs } from './times/timerRules';
import { normalizeFrequency } from './frequencies';
import { jobDisplayAddress, positionOf } from './place';

type Tables = Database['public']['Tables'];

/** A job's row with its client. On screens and in the phone's copy, columns may be missing. */
export type JobRow = CachedJob & {
  clients?: Partial<Tables['clients']['Row']> | null;
  client_name?: string | null;
  client_address?: string | null;
};

/** What job cards show of a client. */
export const SHOWN_CLIENT = 'id, name, address_text, lat, lng, phone, email, use_whatsapp, notes' as const;

/**
 * The columns that `formatJobFromDB` needs, and `extra_items`: the phone stores these, so that the next visit gets the
 * same extras even if it is booked offline.
 */
const SHOWN_COLUMNS =
  `id, client_id, property_id, location_address, lat, lng, service_type, price, duration_minutes,
  sort_order, scheduled_date, fixed_start_time, status, skip_reason, decline_reason, notes, client_instructions,
  started_at, completed_at, created_at, updated_at, archived, assigned_to, helper_id, frequency, end_after_visits,
  end_on_date, visit_number, recurring_items, seasonal_plan_id, quote_visit_id, payment_status, invoice_id,
  bill_to_invoice_id, pass_fees_to_client, unit_line_items, extra_items, email_status, confirmation_sent_at` as const;

/** Fewer columns than a row has, as a large business has tens of thousands of jobs. */
export const SHOWN_JOB_WITH_CLIENT = `${SHOWN_COLUMNS}, clients(${SHOWN_CLIENT})` as const;

export type ShownClient = Pick<Tables['clients']['Row'], ColumnsOf<typeof SHOWN_CLIENT>>;

export type JobUpdate = Tables['jobs']['Update'];

/** Groups of columns that only make sense together. */
const TOGETHER = [
  ['price', 'extra_items', 'unit_line_items'],
  ['end_after_visits', 'end_on_date', 'visit_number'],
  ['assigned_to', 'helper_id'],
  ['property_id', 'location_address', 'lat', 'lng'],
  ['scheduled_date', 'sort_order'],
];

/** The columns of `update` that differ from the job on screen, with the others of their group. */
export function changedColumns(job: object, update: JobUpdate): string[] {
  const before: Record<string, unknown> = { ...job };
  const after: Record<string, unknown> = update;
  // A column that the screen hasn't loaded counts as changed.
  const isChanged = (column: string) =>
    column in update && !(column in before && isSameJson(after[column], before[column]));
  return Object.keys(update).filter((column) =>
    (TOGETHER.find((group) => group.includes(column)) ?? [column]).some(isChanged),
  );
}

/** A visit in the form that the app's code uses. `toRow` turns it back into a row. */
export type Job = ReturnType<typeof formatJobFromDB>;

// If a state of the database is missing here, rows no longer fit `Job`, and the type check fails.
const STATUSES = ['pending', ...CLOSED_STATUSES] as const;
const PAYMENT_STATUSES = [...NOTHING_PAID_STATES, ...MONEY_COMMITTED_STATES] as const;

/** A new `updated_at` for a job, later than `current` even if the phone's clock is slow. */
export const nextVersion = (current?: string | null): string =>
  new Date(Math.max(Date.now(), (Date.parse(current ?? '') || 0) + 1)).toISOString();

/** Whether money was taken or is on its way. Such a visit stays when its series moves, and can't be deleted. */
export const isMoneyCommitted = (paymentStatus: unknown): boolean =>
  isListed(MONEY_COMMITTED_STATES, paymentStatus);

export function formatJobFromDB(
  row: Pick<JobRow, ColumnsOf<typeof SHOWN_COLUMNS> | 'client_name' | 'client_address'> & {
    clients?: Partial<ShownClient> | null;
  },
) {
  const { clients: client } = row;
  return {
    id: row.id,
    clientId: client?.id || row.client_id || null,
    clientName: client?.name || row.client_name || t('dayClosure.unknown'),
    address:
      jobDisplayAddress(row, client?.address_text) || row.client_address || t('home.noAddressFallback'),
    phone: client?.phone ?? null,
    email: client?.email ?? null,
    ...positionOf(row),
    status: isListed(STATUSES, row.status) ? row.status : 'pending',
    service_type: row.service_type || t('dayClosure.service'),
    price: finite(row.price),
    duration_minutes: finite(row.duration_minutes || USUAL_MINUTES),
    // A job without a place in the run comes last.
    sort_order: finite(row.sort_order || 999),
    created_at: row.created_at ?? null,
    scheduled_date: row.scheduled_date ?? null,
    frequency: normalizeFrequency(row.frequency),
    preferWhatsApp: client?.use_whatsapp ?? false,
    payment_status: isListed(PAYMENT_STATUSES, row.payment_status) ? row.payment_status : 'unpaid',
    invoice_id: row.invoice_id ?? null,
    completed_at: row.completed_at ?? null,
    bill_to_invoice_id: row.bill_to_invoice_id ?? null,
    started_at: row.started_at ?? null,
    updated_at: row.updated_at ?? null,
    decline_reason: row.decline_reason ?? null,
    skip_reason: row.skip_reason ?? null,
    notes: row.notes || null,
    client_instructions: row.client_instructions || client?.notes || null,
    assigned_to: row.assigned_to ?? null,
    helper_id: row.helper_id ?? null,
    email_status: row.email_status ?? null,
    confirmation_sent_at: row.confirmation_sent_at ?? null,
    end_after_visits: row.end_after_visits ?? null,
    end_on_date: row.end_on_date ?? null,
    visit_number: row.visit_number ?? null,
    seasonal_plan_id: row.seasonal_plan_id ?? null,
    quote_visit_id: row.quote_visit_id ?? null,
    unit_line_items: structuredClone(row.unit_line_items ?? null),
    pass_fees_to_client: typeof row.pass_fees_to_client === 'boolean' ? row.pass_fees_to_client : null,
    fixed_start_time: row.fixed_start_time ?? null,
    property_id: row.property_id ?? null,
    recurring_items: structuredClone(row.recurring_items ?? null),
    archived: row.archived === true,
  };
}

function isListed<Word>(words: readonly Word[], value: unknown): value is Word {
  return words.includes(value as Word);
}

/** Offline copies may hold numbers as texts. */
const finite = (value: unknown): number => (Number.isFinite(Number(value)) ? Number(value) : 0);

/** The phone's own day, whatever the zone of the business. */
export const getDeviceIsoDate = (date?: Date): string => toDateKey(date);

/** How long a visit took, such as "1h 5m". Null unless it ended after it began. */
export function formatActualDuration(startedAt?: string | null, completedAt?: string | null): string | null {
  const ms = timeOf(completedAt) - timeOf(startedAt);
  return ms > 0 ? hoursAndMinutes(Math.max(Math.round(ms / 60_000), 1)) : null;
}

/** The time since a visit or shift was started, such as "1h 5m". */
export function formatElapsedSince(startedAt?: string | null, now = Date.now()): string | null {
  const ms = now - timeOf(startedAt);
  return Number.isNaN(ms) ? null : hoursAndMinutes(Math.max(Math.floor(ms / 60_000), 0));
}

/** Whether a visit runs for so long that its end was probably forgotten. */
export const runningTimerNeedsCheck = (
  startedAt?: string | null,
  durationMinutes?: number | null,
  now = Date.now(),
): boolean => now - timeOf(startedAt) > timerCheckAfterMs(durationMinutes);

const timeOf = (stamp?: string | null): number => Date.parse(stamp ?? '');

export function hoursAndMinutes(minutes: number): string {
  const hours = Math.floor(minutes / 60);
  return hours ? `${hours}h ${minutes % 60}m` : `${minutes}m`;
}
