import { TitledScreen } from '@/app/ui/TitledScreen';

/** The hours aren't listed yet. */
export const TimesheetsScreen = () => <TitledScreen titleKey="timesheets.title" />;
