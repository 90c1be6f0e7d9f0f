import { TitledScreen } from '@/app/ui/TitledScreen';

/** No drives are listed yet. */
export const MileageScreen = () => <TitledScreen titleKey="mileage.title" />;
