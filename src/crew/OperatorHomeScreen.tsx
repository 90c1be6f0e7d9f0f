import { TitledScreen } from '@/app/header/TitledScreen';

/** The member's jobs of the day aren't shown yet. */
export const OperatorHomeScreen = () => <TitledScreen titleKey="crew.myRun" />;
