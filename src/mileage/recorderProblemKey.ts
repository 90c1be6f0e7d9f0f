/*
 * Picks the message for a recording problem: permission first, then location, and every other
 * cause falls to one of two texts about the auto timer.
 */
import type { TextKey } from '@/i18n/messages';
import type { MileageStatus } from '@/utils/mileage/status';

/** Why drives aren't recorded, or not all of them. */
export function recorderProblemKey({ cause, autoTimerWasOnByMileage }: MileageStatus): TextKey {
  if (cause === 'permission') return 'mileage.statusNeedsAlways';
  if (cause === 'location_off') return 'mileage.statusLocationOff';
  return autoTimerWasOnByMileage ? 'mileage.statusAutoTimerSwitchedOff' : 'mileage.statusAutoTimerOff';
}
