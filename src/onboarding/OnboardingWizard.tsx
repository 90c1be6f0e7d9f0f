import { TitledScreen } from '@/app/ui/TitledScreen';

/** A new business can't be set up here yet. */
export const OnboardingWizard = () => <TitledScreen titleKey="home.setupChecklistTitle" />;
