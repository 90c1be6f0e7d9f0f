import type { WorkloadJob } from '@/scheduling/quickAddWorkload';
import type { SlotOption } from '@/scheduling/slotOption';

const JOB_FIELDS = [
  'id',
  'sort_order',
  'fixed_start_time',
  'duration_minutes',
  'assigned_to',
  'lat',
  'lng',
  'status',
  'started_at',
  'completed_at',
] as const;

/** Today's run is planned from the present time, so a start may move this far while the user reads. */
const READING_MINUTES = 10;

type DayJob = Partial<Pick<WorkloadJob, (typeof JOB_FIELDS)[number]>>;

/** Whether the day has changed since it was shown. It is read again just before the booking. */
export function bookingPreviewChanged(
  shownJobs: readonly DayJob[],
  freshJobs: readonly DayJob[],
  shownSlot: SlotOption | null | undefined,
  freshSlot: SlotOption | null | undefined,
  shownCapacity: number,
  freshCapacity: number,
): boolean {
  if (!shownSlot || !freshSlot || shownCapacity !== freshCapacity) return true;
  if (Math.abs((freshSlot.start_min ?? 0) - (shownSlot.start_min ?? 0)) > READING_MINUTES) return true;
  return essence(shownJobs, shownSlot) !== essence(freshJobs, freshSlot);
}

// Missing and null fields count as equal: in a list, JSON writes both as null.
const essence = (jobs: readonly DayJob[], slot: SlotOption): string =>
  JSON.stringify([
    jobs.map((job) => JOB_FIELDS.map((field) => job[field])),
    [slot.key, slot.insertIndex, slot.fixed_start_time],
    slot.flags.includes('manual'),
    (slot.diagnostics ?? []).map(({ code, jobId, anchorId }) => [code, jobId, anchorId]),
  ]);
