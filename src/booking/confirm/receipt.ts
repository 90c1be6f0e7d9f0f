import type { ReanchorIntent } from '@/jobs/types';
import type { WorkloadJob } from '@/scheduling/quickAddWorkload';
import type { QuickAddOrderReceipt } from '../records/orderReceipt';
import type { Wizard } from '../types';
import type { Booking } from './booking';
import { type Placement, plannedOrder } from './placement';

/** What the write of a job, a season or a moved visit returns for the steps that follow. */
export interface BookingWritten {
  jobId: string;
  quoteLinked?: boolean;
  seasonalRequestId?: string;
  /** The day from which a visit was moved. */
  sourceDate?: string | null;
  reanchor?: ReanchorIntent | null;
  /** The job's day, if an earlier attempt has already saved it. */
  landedOn?: string;
}

export function receiptFor(
  w: Wizard,
  booking: Booking,
  place: Placement,
  written: BookingWritten,
): QuickAddOrderReceipt {
  const { jobId, landedOn, reanchor } = written;
  const keepsOrder = place.isUnchecked || !!landedOn;
  return {
    businessId: booking.businessId,
    jobId,
    date: landedOn ?? booking.date,
    orderedIds: keepsOrder ? [jobId] : plannedOrder(place, jobId),
    seriesIds: seriesOnDay(w),
    sourceDate: keepsOrder ? null : (written.sourceDate ?? null),
    quoteId: booking.quoteId,
    quoteLinked: !!booking.quoteId && !!written.quoteLinked,
    seasonalRequestId: written.seasonalRequestId ?? null,
    bushNoteId: w.store.get().bushNoteId,
    preserveCurrentOrder: keepsOrder,
    ...(reanchor && { reanchor }),
  };
}

function seriesOnDay({ props, store }: Wizard): string[] {
  const moved = props.jobToReschedule;
  if (!moved?.frequency) return [];
  const isOfSeries = ({ clientId, frequency }: WorkloadJob) => !!frequency && clientId === moved.clientId;
  return store
    .get()
    .dayJobs.filter(isOfSeries)
    .map(({ id }) => id);
}
