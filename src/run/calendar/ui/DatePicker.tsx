import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { Sheet } from '@/app/ui/Sheet';
import { boldText, Colors } from '@/app/ui/theme';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { CalendarMonthGrid } from '../CalendarMonthGrid';
import { calendarRangeLabel, shiftCalendarDate } from '@/app/ui/monthGrid';
import { Pager } from './Pager';

interface Props {
  visible: boolean;
  selected: string;
  today: string;
  onPick: (day: string) => void;
  onClose: () => void;
}

export function DatePicker({ visible, selected, today, onPick, onClose }: Props) {
  const [{ month, wasVisible }, setShown] = useState({ month: selected, wasVisible: visible });
  if (visible !== wasVisible) setShown({ month: visible ? selected : month, wasVisible: visible });
  const turn = (steps: number) => setShown({ month: shiftCalendarDate(month, steps, 'month'), wasVisible });
  const locale = getDateLocale();

  return (
    <Sheet
      visible={visible}
      label={t('calendar.chooseDate')}
      animationType="fade"
      ownCloseButton
      legacyLight
      onClose={onClose}
    >
      <View style={styles.titleRow}>
        <Text role="heading" style={styles.title}>
          {t('calendar.chooseDate')}
        </Text>
        <LinkButton label={t('common.cancel')} onPress={onClose} />
      </View>
      <Pager view="month" onTurn={turn}>
        <Text aria-live="polite" style={styles.title}>
          {calendarRangeLabel(month, 'month', locale)}
        </Text>
      </Pager>
      <View style={styles.grid}>
        <CalendarMonthGrid
          month={month}
          selectedDate={selected}
          today={today}
          locale={locale}
          onSelect={onPick}
        />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  titleRow: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  title: { ...boldText(18), color: Colors.textPrimary },
  // Room for six weeks, so that the arrows stay under the thumb from month to month.
  grid: { minHeight: 356 },
});
