import { TitledScreen } from '@/app/ui/TitledScreen';

/** It lists no steps yet. */
export const SetupChecklistScreen = () => <TitledScreen titleKey="home.setupChecklistTitle" />;
