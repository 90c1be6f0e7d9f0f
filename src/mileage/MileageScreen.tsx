import { TitledScreen } from '@/app/header/TitledScreen';

/** No drives are listed yet. */
export const MileageScreen = () => <TitledScreen titleKey="mileage.title" />;
