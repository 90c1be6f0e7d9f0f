import { TitledScreen } from '@/app/header/TitledScreen';

/** The hours aren't listed yet. */
export const TimesheetsScreen = () => <TitledScreen titleKey="timesheets.title" />;
