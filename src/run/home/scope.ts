import type { ScreenProps } from '@/app/navigation/routes';
import type { HomeData } from './day/useHomeData';
import type { HomeModals } from './homeModals';
import type { HomeToasts } from './homeToasts';
import type { InvoiceFlow } from './invoiceFlow';
import type { PersonFilter } from '@/scheduling/runLead';

/** What the home screen passes to each of its parts. */
export interface HomeScope {
  data: HomeData;
  /** The day that is shown. */
  day: string;
  isToday: boolean;
  /** The business's zone. */
  tzid: string;
  filter: PersonFilter;
  modals: HomeModals;
  toasts: HomeToasts;
  invoiceFlow: InvoiceFlow;
  /** The warning under the screen's title. */
  setNotice: (text: string | null) => void;
  navigation: ScreenProps<'Home'>['navigation'];
}
