import type { ReactNode } from 'react';
import type { ScreenProps } from '@/app/navigation/routes';
import { TitledScreen } from '@/app/header/TitledScreen';
import type { Seasonals } from './useSeasonals';

/** Inside the client list, which has the header and the search box, and loads the agreements. */
interface Embedded {
  embedded: true;
  sharedState: Seasonals;
  searchQuery: string;
}

/** The seasonal plans aren't listed yet. */
export function SeasonalsScreen(props: Embedded): ReactNode;
export function SeasonalsScreen(props: ScreenProps<'Seasonals'>): ReactNode;
export function SeasonalsScreen(props: Embedded | ScreenProps<'Seasonals'>) {
  return 'embedded' in props ? null : <TitledScreen titleKey="seasonals.title" />;
}
