import { TitledScreen } from '@/app/ui/TitledScreen';

/** The team isn't shown yet. */
export const TeamManagementScreen = () => <TitledScreen titleKey="team.title" />;
