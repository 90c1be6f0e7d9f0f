import { Icon } from './Icon';
import { Colors, Fonts } from './theme';

export const CALENDAR_THEME = {
  todayTextColor: Colors.black,
  arrowColor: Colors.black,
  textDayFontFamily: Fonts.light,
  textMonthFontFamily: Fonts.bold,
  textDayHeaderFontFamily: Fonts.bold,
  selectedDayBackgroundColor: Colors.black,
  selectedDayTextColor: Colors.white,
} as const;

export const renderCalendarArrow = (direction: string) => (
  <Icon
    name={direction === 'left' ? 'chevron-back' : 'chevron-forward'}
    size={24}
    color={CALENDAR_THEME.arrowColor}
  />
);
