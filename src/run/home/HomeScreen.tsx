import { TitledScreen } from '@/app/ui/TitledScreen';

/** The day's run isn't shown yet. */
export const HomeScreen = () => <TitledScreen titleKey="common.appName" />;
