import { Pressable, StyleSheet, Text, View } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { boldText, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { nameOfWeekday } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { Labelled } from './FormField';

const WEEK = [1, 2, 3, 4, 5, 6, 0];

interface Props {
  /** 0 is Sunday. */
  day: number | null;
  onChange: (day: number | null) => void;
}

export function PreferredDay({ day, onChange }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Labelled label={t('clientForm.preferredDay')} aside={t('common.optional')}>
      <View style={styles.week}>
        {WEEK.map((weekday) => {
          const isChosen = weekday === day;
          return (
            <Pressable
              key={weekday}
              role="button"
              aria-label={nameOfWeekday(weekday, 'long')}
              {...chosenState(isChosen)}
              onPress={() => onChange(isChosen ? null : weekday)}
              style={[styles.day, isChosen && styles.chosen]}
            >
              <Text style={[styles.letter, isChosen && styles.chosenLetter]}>
                {nameOfWeekday(weekday, 'short')[0]!.toUpperCase()}
              </Text>
            </Pressable>
          );
        })}
      </View>
    </Labelled>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    week: { flexDirection: 'row', justifyContent: 'space-between' },
    day: {
      width: 48,
      height: 48,
      flexShrink: 1,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: 24,
      backgroundColor: colors.bgSecondary,
    },
    chosen: { backgroundColor: colors.textPrimary },
    letter: { ...boldText(17), color: colors.textPrimary },
    chosenLetter: { color: colors.bgCard },
  });
