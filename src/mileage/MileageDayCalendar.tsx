import type { dayMarks } from '@/utils/mileage/tripLists';

interface Props {
  visible: boolean;
  /** The day whose trips are shown */
  day: string;
  /** In the business's zone */
  today: string;
  /** Reads the marks of a month, from its first day to its last. */
  loadMarks: (start: string, end: string) => Promise<ReturnType<typeof dayMarks>>;
  /** Another number when trips have changed: marks are then read anew. */
  refreshKey: number;
  showAttention: boolean;
  onPick: (day: string) => void;
  onClose: () => void;
}

export const MileageDayCalendar = (_props: Props) => null;
