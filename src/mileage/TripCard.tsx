import type { SwipeRegistry } from '@/run/cards/swipeRow';
import type { MileageContext, MileageTrip } from '@/utils/mileage/records';
import type { InLog } from '@/utils/mileage/totals';
import type { PhoneStop } from '@/utils/mileage/tripStops';

interface Props {
  trip: MileageTrip;
  ctx: Pick<MileageContext, 'country' | 'tz' | 'businessId'>;
  /** Whether the viewer manages the log, as owner and office do */
  manage: boolean;
  inLog: InLog;
  /** Today in the business's zone */
  asOf: string;
  /** Members' names by their user ids */
  names: ReadonlyMap<string, string>;
  phoneStops: readonly PhoneStop[];
  swipes: SwipeRegistry;
  onOpen: (trip: MileageTrip) => void;
  onApprove: (trip: MileageTrip) => void;
}

export const TripCard = (_props: Props) => null;
