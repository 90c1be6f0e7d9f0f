import { TitledScreen } from '@/app/ui/TitledScreen';

/** The calendar isn't shown yet. */
export const CalendarScreen = () => <TitledScreen titleKey="calendar.title" />;
