import { getIsoDateInTz } from '@/core/businessDay';
import { getCachedUserId } from '@/core/identity';
import { isMileageCountry } from './country';
import { armMileageRecorder, type RecorderDay } from './recorder/control';
import { isRecorderOptedIn, recorderStatus } from './recorder/gate';
import type { MileageContext } from './records';
import { usesKm } from './units';

export const isEligibleForRecorder = ({ country, role }: MileageContext): boolean =>
  isMileageCountry(country) && role === 'owner';

/** For `armMileageRecorder`: what the recorder has to know of today */
export const recorderDay = ({ tz, start, country }: MileageContext): RecorderDay => ({
  date: getIsoDateInTz(tz, new Date()),
  tz,
  start: start && start.point,
  km: usesKm(country),
});

export async function armForToday(loadContext: () => Promise<MileageContext>): Promise<void> {
  if (!(await isRecorderOptedIn()) || (await recorderStatus()) !== 'ok') return;
  const ctx = await loadContext();
  if (isEligibleForRecorder(ctx) && ctx.userId === getCachedUserId())
    await armMileageRecorder(recorderDay(ctx));
}
