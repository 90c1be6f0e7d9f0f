import { TitledScreen } from '@/app/ui/TitledScreen';

/** The seasonal plans aren't listed yet. */
export const SeasonalsScreen = () => <TitledScreen titleKey="seasonals.title" />;
