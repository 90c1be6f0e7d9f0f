import { z } from 'zod';
import type { Insert } from '@/core/database';
import { deviceRecord } from './deviceRecord';

// The phone stores the request for a season before it is sent. If the answer is lost, the same request is sent again:
// the backend then returns its first answer, and books no second season.

/** Stands for the new job in a planned order, as it has no id yet. */
export const NEW_JOB_PLACEHOLDER = 'NEW_JOB_PLACEHOLDER';

export interface PendingSeasonalBooking {
  requestId: string;
  clientName: string;
  booking: SeasonalBooking;
  /** The day's jobs, with `NEW_JOB_PLACEHOLDER` at the first visit's place. */
  orderedJobIds?: string[];
  preserveCurrentOrder?: boolean;
}

/** What `create_seasonal_booking` takes as `p_booking`. */
export type SeasonalBooking = {
  p_user_id: string;
  p_client_id: string;
  p_service_type: string;
  p_frequency: string;
  p_start_date: string;
  p_visit_price_cents: number;
  p_total_visits: number;
  p_billing_day: number;
  p_tzid: string;
  p_monthly_amount_cents: number;
  p_total_payments: number;
  p_next_billing_date: string | null;
  /** The first visit as a row. Where the plan has the same columns, those of the plan count. */
  p_first_job: Omit<Insert<'jobs'>, 'id'>;
};

const Pending = z.object({
  requestId: z.string(),
  booking: z.object({ p_user_id: z.string() }),
  orderedJobIds: z
    .array(z.string())
    .refine((ids) => ids.includes(NEW_JOB_PLACEHOLDER) && new Set(ids).size === ids.length)
    .optional(),
  preserveCurrentOrder: z.boolean().optional(),
});

const isOf = (businessId: string, value: unknown): value is PendingSeasonalBooking =>
  Pending.safeParse(value).data?.booking.p_user_id === businessId;

const invalid = () => new Error('Pending booking unavailable');

const withPending = deviceRecord('tavrel.pendingSeasonal.v1', { isOf, invalid });

export const loadPendingSeasonalBooking = (businessId: string): Promise<PendingSeasonalBooking | null> =>
  withPending(businessId, ({ read }) => read());

/** Refused while another request is stored. */
export async function savePendingSeasonalBooking(
  businessId: string,
  record: PendingSeasonalBooking,
): Promise<void> {
  // A record that can't be read back would block booking on this phone.
  if (!isOf(businessId, record)) throw invalid();
  await withPending(businessId, async ({ read, write }) => {
    const stored = await read();
    if (stored && stored.requestId !== record.requestId) throw new Error('seasonal_booking_pending');
    await write(record);
  });
}

export const clearPendingSeasonalBooking = (businessId: string, requestId: string): Promise<void> =>
  withPending(businessId, async ({ read, remove }) => {
    if ((await read())?.requestId === requestId) await remove();
  });

export const clearUnreadablePendingSeasonalBooking = (businessId: string): Promise<void> =>
  withPending(businessId, ({ removeIfUnreadable }) => removeIfUnreadable());
