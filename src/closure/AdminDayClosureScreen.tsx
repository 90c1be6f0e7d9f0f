import { TitledScreen } from '@/app/header/TitledScreen';
import type { ScreenProps } from '@/app/navigation/routes';

/** Also of the end-of-day sheet, which shows this screen within itself. */
export interface DayClosureProps {
  navigation: Pick<ScreenProps<'AdminDayClosure'>['navigation'], 'goBack' | 'navigate'>;
  route: Pick<ScreenProps<'AdminDayClosure'>['route'], 'params'>;
}

/** The day can't be closed here yet. */
export const AdminDayClosureScreen = (_props: DayClosureProps) => (
  <TitledScreen titleKey="dayClosure.title" />
);
