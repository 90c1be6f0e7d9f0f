import { TitledScreen } from '@/app/header/TitledScreen';

/** The member's hours aren't listed yet. */
export const MyHoursScreen = () => <TitledScreen titleKey="crewHours.myHours" />;
