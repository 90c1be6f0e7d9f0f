import { TitledScreen } from '@/app/header/TitledScreen';

/** The team isn't shown yet. */
export const TeamManagementScreen = () => <TitledScreen titleKey="team.title" />;
