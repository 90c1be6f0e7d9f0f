import { isoDayWeekday } from '@/core/businessDay';
import { takesTimeOf } from '@/scheduling/bestDays';
import { getMaxMinutesForDay } from '@/scheduling/capacity';
import { parseFixedTime } from '@/core/clock';
import type { QuickAddWorkload } from '@/scheduling/quickAddWorkload';
import type { SlotOption } from '@/scheduling/slotOption';
import { buildQuickAddSlotOptions } from '@/scheduling/slots';
import { suggestQuickAddSlot } from '@/scheduling/suggest';
import { bookingLocation, businessZone, fixedStartTime, hasCrew, firstVisitMinutes } from '../derived';
import type { Wizard, WizardState } from '../types';
import { uncheckedQuickAddSlot } from './uncheckedSlot';

export type Day = Pick<WizardState, 'dayJobs' | 'existingJobs' | 'dayCapacityMinutes'>;

type SlotChoice = Pick<WizardState, 'slotOptions' | 'selectedSlot' | 'suggestedSlotKey'>;

/** Null without a crew: the whole day is then one run. */
const runOwner = (w: Wizard): string | null => (hasCrew(w) ? w.store.get().assignedTo : null);

export function dayFrom(w: Wizard, { jobsByDate, capacity }: QuickAddWorkload): Day {
  const { date } = w.store.get();
  const member = runOwner(w);
  const dayJobs = (jobsByDate[date] ?? []).filter(({ id }) => id !== w.props.jobToReschedule?.id);
  return {
    dayJobs,
    existingJobs: dayJobs.filter((job) => !member || takesTimeOf(job, member)),
    dayCapacityMinutes: getMaxMinutesForDay(capacity, isoDayWeekday(date)),
  };
}

/** What shapes the slots, apart from the day's own jobs and capacity. */
export function slotInputs(w: Wizard) {
  const { client, date, dayStart, crewHomes, homePos, routeDirection } = w.store.get();
  const member = runOwner(w);
  return {
    job: {
      ...bookingLocation(w),
      duration_minutes: firstVisitMinutes(w),
      fixed_start_time: fixedStartTime(w),
      clientName: client?.name,
    },
    date,
    dayStart,
    home: crewHomes.find(({ user_id }) => user_id === member)?.homePos ?? homePos,
    direction: routeDirection,
    zone: businessZone(w),
  };
}

/** The day's slots. The suggestion is selected, unless `prefer` picks another. */
export function slotsFor(
  w: Wizard,
  { existingJobs, dayCapacityMinutes }: Day,
  prefer: (slots: SlotOption[]) => SlotOption | null | undefined,
): SlotChoice {
  const { job, date, dayStart, home, direction, zone } = slotInputs(w);
  const slotOptions = buildQuickAddSlotOptions(
    existingJobs,
    job,
    date,
    dayStart,
    home,
    dayCapacityMinutes,
    zone,
  );
  const suggested = suggestQuickAddSlot(slotOptions, existingJobs, job, home, direction)?.slot ?? null;
  return {
    slotOptions,
    selectedSlot: prefer(slotOptions) ?? suggested,
    suggestedSlotKey: suggested?.key ?? null,
  };
}

/** Offers only the end of the day, at the manual time if one is set. */
export function uncheckedSlots(w: Wizard): SlotChoice {
  const time = fixedStartTime(w);
  const start = parseFixedTime(time);
  const slot = uncheckedQuickAddSlot();
  const selectedSlot =
    start === null
      ? slot
      : { ...slot, fixed_start_time: time, start_min: start, end_min: start + firstVisitMinutes(w) };
  return { slotOptions: [selectedSlot], selectedSlot, suggestedSlotKey: slot.key };
}
