import type { MileageContext } from '@/utils/mileage/records';

interface Props {
  visible: boolean;
  ctx: MileageContext;
  onClose: () => void;
}

export const MileageReportSheet = (_props: Props) => null;
