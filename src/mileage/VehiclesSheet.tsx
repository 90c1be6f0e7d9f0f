import type { MileageContext } from '@/utils/mileage/records';

interface Props {
  visible: boolean;
  ctx: MileageContext;
  onClose: () => void;
  /** A vehicle was saved or removed: the context is out of date. */
  onChanged: () => void;
}

export const VehiclesSheet = (_props: Props) => null;
