import {
  getBusinessDateOffset,
  getIsoDateInTz,
  isKnownZone,
  isoDayWeekday,
  zoneOrNone,
} from '@/core/businessDay';
import { getDeviceTimezone } from '@/i18n/locale';
import { USUAL_DAY_MINUTES } from '@/scheduling/capacity';
import { loadWorkingWeek } from './moveData';
import type { WorkdayCapacity, WorkdaySchedule } from './types';

export const workdayOn = (day: string, schedules: readonly WorkdaySchedule[]): WorkdaySchedule | undefined =>
  schedules.find(({ day_of_week }) => day_of_week === isoDayWeekday(day));

export async function loadCapacity(businessId: string): Promise<WorkdayCapacity> {
  const { profile, schedules } = await loadWorkingWeek(businessId);
  const { tzid, home_lat: lat, home_lng: lng } = profile;
  const zone = zoneOrNone(tzid);
  return {
    zone: zone && isKnownZone(zone) ? zone : getDeviceTimezone(),
    schedules,
    tzid,
    homePos: lat !== null && lng !== null ? { lat, lng } : undefined,
    getCapacity: (day) => workdayOn(day, schedules)?.max_minutes ?? USUAL_DAY_MINUTES,
    isDayInactive: (day) => workdayOn(day, schedules)?.is_active === false,
  };
}

/** If every weekday is off, returns the day 8 days later. */
function nextWorkingDay(day: string, capacity: Pick<WorkdayCapacity, 'isDayInactive'>): string {
  let daysOn = 1;
  while (daysOn < 8 && capacity.isDayInactive(getBusinessDateOffset(day, daysOn))) daysOn += 1;
  return getBusinessDateOffset(day, daysOn);
}

/** The day to which a day's jobs are pushed. Jobs of a past day go to today at the earliest. */
export function pushDayAfter(day: string, capacity: WorkdayCapacity): string {
  const yesterday = getBusinessDateOffset(getIsoDateInTz(capacity.zone, new Date()), -1);
  return nextWorkingDay(day < yesterday ? yesterday : day, capacity);
}

export const firstPushDay = async (businessId: string, day: string): Promise<string> =>
  pushDayAfter(day, await loadCapacity(businessId));
