import { getIsoDateInTz } from '@/core/businessDay';
import { isMileageCountry } from './country';
import type { RecorderDay } from './recorder/control';
import type { MileageContext } from './records';
import { usesKm } from './units';

/** Only the owner's own drives are recorded. */
export const canRecordDrives = ({ country, role }: MileageContext): boolean =>
  isMileageCountry(country) && role === 'owner';

/** For `armMileageRecorder`: what the recorder has to know of today */
export const recorderDay = ({ tz, start, country }: MileageContext): RecorderDay => ({
  date: getIsoDateInTz(tz, new Date()),
  tz,
  start: start && start.point,
  km: usesKm(country),
});
