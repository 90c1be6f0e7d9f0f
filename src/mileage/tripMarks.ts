import type { Tone } from '@/app/ui/tones';
import type { TextKey } from '@/i18n/messages';
import type { MileageTrip } from '@/utils/mileage/records';
import { countState, type InLog } from '@/utils/mileage/totals';
import { usesKm } from '@/utils/mileage/units';

export interface TripViewer {
  country: string;
  /** Whether the viewer manages the log, as owner and office do */
  manage: boolean;
  inLog: InLog;
  /** Today in the business's zone */
  asOf: string;
}

interface TripMarks {
  tags: { key: TextKey; tone: Tone }[];
  /** The card's coloured side */
  edge: 'danger' | 'warning' | null;
  /** The trip doesn't count yet. A swipe approves it. */
  canApprove: boolean;
}

/** Marks a trip's card: whether the trip counts, and what is doubtful about it */
export function tripMarks(trip: MileageTrip, { country, manage, inLog, asOf }: TripViewer): TripMarks {
  const { miles_counted, recorded_flag, stale, classification, edited } = trip;
  const isInLog = inLog(trip);
  const state = manage && isInLog ? countState(trip, asOf) : null;
  const hasDistance = miles_counted !== null;
  const isChangedAutoTrip = trip.source === 'auto' && (edited || !!trip.confirmed_at);

  const tags: [applies: boolean, key: TextKey, tone: Tone][] = [
    [!hasDistance, usesKm(country) ? 'mileage.needKmTag' : 'mileage.needMilesTag', 'danger'],
    [recorded_flag === 'under', 'mileage.recordedUnderTag', 'warning'],
    [recorded_flag === 'over', 'mileage.recordedOverTag', 'warning'],
    [stale, 'mileage.staleTag', 'warning'],
    [manage && !isInLog, 'mileage.crewOwnTag', 'quiet'],
    [classification === 'commuting', 'mileage.commutingTag', 'quiet'],
    [classification === 'personal', 'mileage.personalTag', 'quiet'],
    [edited, 'mileage.editedTag', 'quiet'],
    [state === 'counted', isChangedAutoTrip ? 'mileage.countedByYouTag' : 'mileage.countedTag', 'success'],
    [state === 'held', 'mileage.heldTag', 'warning'],
  ];
  return {
    tags: tags.flatMap(([applies, key, tone]) => (applies ? [{ key, tone }] : [])),
    edge: !hasDistance && !stale ? 'danger' : state === 'held' ? 'warning' : null,
    canApprove: state === 'held' || state === 'pending',
  };
}
