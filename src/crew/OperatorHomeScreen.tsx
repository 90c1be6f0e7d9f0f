import { TitledScreen } from '@/app/ui/TitledScreen';

/** The member's jobs of the day aren't shown yet. */
export const OperatorHomeScreen = () => <TitledScreen titleKey="crew.myRun" />;
