import { z } from 'zod';
import { isIsoDay } from '@/core/businessDay';
import { DB_FREQUENCIES } from '@/jobs/frequencies';
import type { ReanchorIntent } from '@/jobs/types';
import { deviceRecord } from './deviceRecord';

// A booking first writes the job, then its day's order and the rest. In between, the phone stores a receipt, so that
// after an interruption the job isn't written again.

export interface QuickAddOrderReceipt {
  businessId: string;
  jobId: string;
  date: string;
  /** The day's jobs, with this job at its chosen place. */
  orderedIds: string[];
  /**
   * The visits in `orderedIds` that may belong to the same series as the moved job. If the series moves with the job,
   * these visits may no longer be on this day. The order still applies to the other jobs.
   */
  seriesIds?: string[] | null;
  /** The day from which the job was moved. The gap in that day's order is closed. */
  sourceDate?: string | null;
  quoteId?: string | null;
  /** The job's row already has the quote's id. */
  quoteLinked?: boolean | null;
  seasonalRequestId?: string | null;
  /** The offline note to delete once the booking is finished. */
  bushNoteId?: string | null;
  /** The day's order stays as the backend has it. */
  preserveCurrentOrder?: boolean | null;
  /** How the later visits change. That is done before the order is saved. */
  reanchor?: ReanchorIntent | null;
}

export class MissingSavedBookingError extends Error {
  override name = 'MissingSavedBookingError';

  constructor() {
    super('Saved job is no longer on this day. Check the job before retrying.');
  }
}

/** Its message is meant for the user. */
export class SavedBookingFinalizationRefusedError extends Error {
  override name = 'SavedBookingFinalizationRefusedError';
}

export const invalidReceipt = () => new Error('Invalid booking order receipt');

const id = z.string().min(1);
const day = z.string().refine(isIsoDay);

const Reanchor = z.object({
  businessId: id,
  jobId: id,
  newDate: day,
  originalDate: day,
  clientId: id,
  serviceType: z.string(),
  price: z.number(),
  durationMinutes: z.number(),
  frequency: z.enum(DB_FREQUENCIES).nullable(),
  expectedFixedStartTime: z
    .string()
    .regex(/^([01]\d|2[0-3]):[0-5]\d(:00)?$/)
    .nullish(),
});

const Receipt = z
  .object({
    businessId: id,
    jobId: id,
    date: day,
    orderedIds: z.array(id).refine((ids) => new Set(ids).size === ids.length),
    seriesIds: z.array(id).nullish(),
    sourceDate: day.nullish(),
    quoteId: z.string().nullish(),
    quoteLinked: z.boolean().nullish(),
    seasonalRequestId: z.string().nullish(),
    bushNoteId: id.nullish(),
    preserveCurrentOrder: z.boolean().nullish(),
    reanchor: Reanchor.nullish(),
  })
  .refine(({ orderedIds, jobId }) => orderedIds.includes(jobId))
  .refine(
    ({ reanchor, businessId, jobId, date }) =>
      !reanchor ||
      (reanchor.businessId === businessId && reanchor.jobId === jobId && reanchor.newDate === date),
  );

export const isQuickAddOrderReceipt = (value: unknown): value is QuickAddOrderReceipt =>
  Receipt.safeParse(value).success;

const withReceipt = deviceRecord('tavrel.quickAddOrder.v1', {
  isOf: (businessId, stored): stored is QuickAddOrderReceipt =>
    isQuickAddOrderReceipt(stored) && stored.businessId === businessId,
  invalid: invalidReceipt,
});

export const loadQuickAddOrderReceipt = (businessId: string): Promise<QuickAddOrderReceipt | null> =>
  withReceipt(businessId, ({ read }) => read());

/** Refused while another job's receipt is stored. */
export async function saveQuickAddOrderReceipt(receipt: QuickAddOrderReceipt): Promise<void> {
  if (!isQuickAddOrderReceipt(receipt)) throw invalidReceipt();
  await withReceipt(receipt.businessId, async ({ read, write }) => {
    const stored = await read();
    if (stored && stored.jobId !== receipt.jobId) throw invalidReceipt();
    await write(receipt);
  });
}

/** With a `jobId`, removes only that job's receipt. Any other receipt is still needed, even an unreadable one. */
export const clearQuickAddOrderReceipt = (businessId: string, jobId?: string): Promise<void> =>
  withReceipt(businessId, async ({ look, remove }) => {
    if (jobId === undefined || (await look()).value?.jobId === jobId) await remove();
  });

export const clearUnreadableOrderReceipt = (businessId: string): Promise<void> =>
  withReceipt(businessId, ({ removeIfUnreadable }) => removeIfUnreadable());
