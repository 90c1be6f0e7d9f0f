import { type ComponentProps, useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { IconButton } from '@/app/ui/IconButton';
import { Sheet } from '@/app/ui/Sheet';
import { boldText, Spacing, type ThemePalette, useThemedStyles, withLightTheme } from '@/app/ui/theme';
import { shortDay } from '@/i18n/dates';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { WeatherChip } from '@/scheduling/weather/WeatherChip';
import { type DayActions, planDayRows } from './planDayRows';
import { SheetRow } from './ui/SheetRow';

interface Props extends DayActions {
  date: string;
  isToday: boolean;
  onChangeDate: (step: 'prev' | 'next') => void;
  onDatePress: () => void;
  weather?: Omit<ComponentProps<typeof WeatherChip>, 'date'> | null;
  isOptimising?: boolean;
}

const NARROW_BELOW = 390;
/** Two arrows, the weather and two actions. */
const BUTTONS_WIDTH = 5 * 48;

const LightRow = withLightTheme(SheetRow);

/** The bar above the run: which day it is, and what can be done with the whole of it. */
export function RunHeader({
  date,
  isToday,
  onChangeDate,
  onDatePress,
  weather,
  isOptimising,
  ...actions
}: Props) {
  const locale = useLanguage() === 'es' ? 'es-US' : 'en-US';
  const styles = useThemedStyles(makeStyles);
  const { width, fontScale } = useWindowDimensions();
  const isNarrow = width < NARROW_BELOW * fontScale;
  const [isPlanning, setIsPlanning] = useState(false);
  const day = shortDay(date, locale);

  function choose(action?: () => void): void {
    setIsPlanning(false);
    action?.();
  }

  return (
    <View style={[styles.bar, isNarrow && styles.narrowBar]}>
      <View style={styles.days}>
        <IconButton
          icon="chevron-back"
          size={24}
          label={t('runHeader.previousDay')}
          hitSlop={8}
          onPress={() => onChangeDate('prev')}
        />
        <Pressable
          role="button"
          testID="run-date"
          onPress={() => onDatePress()}
          style={[styles.dateButton, isNarrow && { minWidth: Math.min(96, width - BUTTONS_WIDTH) }]}
        >
          <Text numberOfLines={2} style={[styles.date, isNarrow && styles.narrowDate]}>
            {day}
          </Text>
        </Pressable>
        <IconButton
          icon="chevron-forward"
          size={24}
          label={t('runHeader.nextDay')}
          hitSlop={8}
          onPress={() => onChangeDate('next')}
        />
        {weather ? <WeatherChip {...weather} date={date} stacked={isNarrow} /> : null}
      </View>
      <View style={styles.actions}>
        {isOptimising ? (
          <ActivityIndicator
            aria-label={t('runHeader.optimizing')}
            color={styles.date.color}
            style={styles.spinner}
          />
        ) : actions.onReorder ? (
          <IconButton icon="list-outline" size={24} label={t('phase3.reorder')} onPress={actions.onReorder} />
        ) : null}
        <IconButton
          testID="run-plan-day"
          icon="ellipsis-vertical"
          size={24}
          label={t('phase3.planDay')}
          onPress={() => setIsPlanning(true)}
        />
      </View>
      <Sheet
        legacyLight
        visible={isPlanning}
        title={t('phase3.planDay')}
        animationType="none"
        onClose={() => setIsPlanning(false)}
      >
        {planDayRows(actions, isToday, day).map(({ action, ...row }) => (
          <LightRow
            key={row.icon}
            {...row}
            testID={`run-plan-${row.icon}`}
            disabled={!action}
            onPress={() => choose(action)}
          />
        ))}
      </Sheet>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    bar: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: Spacing.xs },
    // A second row of buttons would push the first job off a small screen. So a long date takes two lines there.
    narrowBar: { paddingHorizontal: 0 },
    narrowDate: boldText(14),
    days: { flexShrink: 1, flexDirection: 'row', alignItems: 'center' },
    actions: { flexDirection: 'row', marginLeft: 'auto' },
    spinner: { width: 48, height: 48 },
    // Wide enough for any day, so that the arrow stays under the thumb that steps through the week.
    dateButton: { flexShrink: 1, minWidth: 116, minHeight: 48, justifyContent: 'center' },
    date: { ...boldText(17), textAlign: 'center', textTransform: 'uppercase', color: colors.textPrimary },
  });
