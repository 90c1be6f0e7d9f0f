interface Props {
  /** Such as "2025-04-10" */
  day: string;
  /** In the business's zone */
  today: string;
  country: string;
  canAdd: boolean;
  hasMenu: boolean;
  /** How many trips somebody should check */
  needsCount?: number | null;
  /** There may be more of them. */
  needsCapped?: boolean;
  searching: boolean;
  searchText: string;
  onSearchText: (text: string) => void;
  onShiftDay: (days: -1 | 1) => void;
  onOpenCalendar: () => void;
  onSearch: (on: boolean) => void;
  onAdd: () => void;
  onMenu: () => void;
  onNeeds: () => void;
}

export const MileageDayBar = (_props: Props) => null;
