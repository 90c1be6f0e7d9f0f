/** What a calendar shows of a day, beside its number. */
export interface DayMark {
  dotColor?: string;
  /** It can't be chosen. */
  disabled?: boolean;
  /** Behind its number, and the number itself. */
  highlight?: { backgroundColor: string; color: string };
}

export type DayMarks = Readonly<Record<string, DayMark>>;

interface Props {
  /** The chosen day. Its month is shown at first, else today's. */
  selected?: string | null;
  marks?: DayMarks;
  /** The first and the last day that can be chosen. */
  minDate?: string;
  maxDate?: string;
  onSelect: (day: string) => void;
  /** Hears any day of the month that the user turned to. */
  onMonthChange?: (day: string) => void;
}

export const MonthCalendar = (_props: Props) => null;
