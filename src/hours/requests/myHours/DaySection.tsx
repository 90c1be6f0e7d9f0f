/*
 * Shows one day of the member's week as a card that opens to its lines. The header sums up what is
 * recorded, while the open part adds lines known only from drafts and a button that sends the day.
 * Which day is open, what is being sent and what went wrong all live in the shared hours object,
 * so the cards of a week act on the same state.
 */
import type { Ref } from 'react';
import { Pressable, StyleSheet, Text, View, type ViewInstance } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { localizedDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import type { HoursLine } from '../types';
import type { HoursWeek } from '../weeks';
import { hoursDuration, hoursMinutes } from '../words';
import { LineView } from './LineView';
import { lacksShiftStart, linesOf, shiftIn } from './lineState';
import type { MyHours } from './useMyHours';

interface Props {
  day: string;
  week: HoursWeek;
  hours: MyHours;
  /** Only the open day has this button, and only while it has drafts. */
  sendButton: Ref<ViewInstance>;
}

export function DaySection({ day, week, hours, sendButton }: Props) {
  const styles = useThemedStyles(makeStyles);
  // The send button's wrapper gets this as padding and takes it back as a negative margin. With an
  // inset of 34 it reaches 34 below the button, yet the card grows no taller.
  const { bottom } = useSafeAreaInsets();
  // While any day is being sent, the send button is disabled on every day, but only the day in
  // question looks busy. A problem likewise shows only under its own day.
  const { drafts, openDay, setOpenDay, sendingDay, problem } = hours;
  // A single value holds the open day, so opening one closes the other.
  const isOpen = openDay === day;
  // Kept apart from the lines below because the header sums up only these: a draft doesn't change
  // the total before it is accepted.
  const recorded = week.lines.filter((line) => line.day === day);
  const lines = linesOf(recorded, day, drafts);
  // Asks the drafts themselves, so a draft whose line is no longer in the week can still be sent.
  const hasDrafts = drafts.some(({ line }) => line.day === day);
  return (
    <View style={styles.card}>
      <Pressable
        role="button"
        aria-expanded={isOpen}
        onPress={() => setOpenDay(isOpen ? null : day)}
        style={({ pressed }) => [styles.header, pressed && styles.pressed]}
      >
        <View style={styles.texts}>
          <Text style={styles.label}>{localizedDay(day)}</Text>
          <Text style={styles.hint}>{summaryOf(recorded)}</Text>
          {/* Each day is sent by itself. Who opens the next one would take this one for sent too. */}
          {hasDrafts && !isOpen ? <Text style={styles.warning}>{t('crewHours.notSent')}</Text> : null}
        </View>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={styles.hint.color} />
      </Pressable>
      {isOpen ? (
        <View style={styles.lines}>
          {lines.map((line) => (
            <LineView key={line.key} line={line} hours={hours} />
          ))}
          {lines.length ? null : <Text style={styles.hint}>{t('crewHours.noHoursHelp')}</Text>}
          <InlineError message={problem?.day === day ? t(problem.key) : null} />
          {hasDrafts ? (
            // Reaches below the button, so that the page scrolls it out from behind the system's bar.
            <View
              ref={sendButton}
              collapsable={false}
              style={{ paddingBottom: bottom, marginBottom: -bottom }}
            >
              <Button
                label={t('crewHours.sendToOwner')}
                disabled={!!sendingDay || !hours.isShownWeek}
                busy={sendingDay === day}
                onPress={() => void hours.send(day)}
              />
            </View>
          ) : null}
        </View>
      ) : null}
    </View>
  );
}

function summaryOf(lines: readonly HoursLine[]): string {
  const shift = shiftIn(lines);
  // A shift that has begun gives its duration, whatever else the day holds. Without a start, a day
  // with any line, such as a visit alone, is marked for checking, and a day with no lines says
  // that there are no hours.
  if (shift?.recorded.start) return hoursMinutes(hoursDuration(shift.recorded));
  return t(lacksShiftStart(lines) ? 'crewHours.shiftNeedsChecking' : 'crewHours.noHours');
}

const makeStyles = (colors: ThemePalette) => {
  const { label, hint } = textStyles(colors);
  return StyleSheet.create({
    card: { borderRadius: Radius.md, backgroundColor: colors.bgCard },
    header: {
      minHeight: 56,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
    },
    pressed: { opacity: 0.5 },
    texts: { flex: 1 },
    label,
    hint,
    warning: { ...boldText(14), color: colors.warningText },
    lines: { gap: Spacing.md, paddingHorizontal: Spacing.md, paddingBottom: Spacing.md },
  });
};
