import { TitledScreen } from '@/app/header/TitledScreen';

/** The day can't be closed here yet. */
export const AdminDayClosureScreen = () => <TitledScreen titleKey="dayClosure.title" />;
