import type { MileageContext, MileageTrip } from '@/utils/mileage/records';

interface Props {
  visible: boolean;
  ctx: MileageContext;
  /** Null for a new one */
  trip: MileageTrip | null;
  /** The day on which a new one starts out, such as "2025-04-10" */
  initialDate: string;
  onClose: () => void;
  /** After a save or a delete. The sheet doesn't close itself. */
  onSaved: () => void;
}

export function TripSheet({ visible }: Props): null {
  if (visible) throw new Error('not built yet');
  return null;
}
