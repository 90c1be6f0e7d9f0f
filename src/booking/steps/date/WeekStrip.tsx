/*
 * Draws one week of the date step: a heading with an arrow on each side, up to three day cards,
 * and a line that says why the best day is best. It keeps no state: the `choice` from
 * `useDayChoice` holds the week, its load and the chosen day. An arrow calls `showWeek`, a card
 * calls `choose`, and the new values come back through the props. `Picks` decides whether the
 * cards or a notice fill the space below the heading.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { RetryRow } from '@/app/ui/RetryRow';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { briefDay, onOneLine, weekdayAndDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { Waiting } from '../workload/Notices';
import { DayPick, PICK_HEIGHT } from './DayPick';
import { weekName } from './dayTexts';
import type { DayChoice } from './useDayChoice';

interface Props {
  choice: DayChoice;
  isDirectionKnown: boolean;
}

/** A week's best days, and the reason for the best one. */
export function WeekStrip(props: Props) {
  const { weekIndex, firstDay, lastDay, best, showWeek } = props.choice;
  const styles = useThemedStyles(makeStyles);
  // The arrow function passes on the day alone; with `map(briefDay)` the array index would arrive
  // as a second argument.
  const range = [firstDay, lastDay].map((day) => briefDay(day));

  const arrow = (by: -1 | 1) => {
    // In week 0 the back arrow leads to -1, so it is off. Nothing limits the way forward.
    const isOff = weekIndex + by < 0;
    return (
      <Pressable
        role="button"
        aria-label={t(by < 0 ? 'quickAdd.previousWeek' : 'quickAdd.nextWeek')}
        disabled={isOff}
        onPress={() => showWeek(weekIndex + by)}
        style={({ pressed }) => [styles.arrow, (pressed || isOff) && styles.dimmed]}
      >
        <Icon name={by < 0 ? 'chevron-back' : 'chevron-forward'} size={24} color={styles.name.color} />
      </Pressable>
    );
  };

  // The heading is a polite live region, so a screen reader can read out the new week after an
  // arrow is pressed.
  return (
    <View style={styles.strip}>
      <View style={styles.heading}>
        {arrow(-1)}
        <Text role="heading" aria-live="polite" style={styles.name}>
          {weekName(weekIndex)} <Text style={styles.range}> {onOneLine(range.join(' – '))}</Text>
        </Text>
        {arrow(1)}
      </View>
      <View style={styles.place}>
        <Picks {...props} />
        {best ? (
          <Text style={styles.text}>
            <Text style={styles.bet}>{t('quickAdd.bestBet', { day: weekdayAndDay(best.date) })}</Text>
            {` · ${best.reason}`}
          </Text>
        ) : null}
      </View>
    </View>
  );
}

function Picks({ choice, isDirectionKnown }: Props) {
  const { week, picks, best, chosen, today, choose, retryFailed } = choice;
  const styles = useThemedStyles(makeStyles);
  // The order of these checks matters. A failed or unfinished load, or an unknown route direction,
  // also leaves `picks` empty, and would otherwise be shown as a week without room.
  if (week.error)
    return <RetryRow action="" message={t('quickAdd.scheduleLoadError')} onRetry={retryFailed} />;
  if (week.loading || !isDirectionKnown) return <Waiting text={t('quickAdd.checkingWeek')} />;
  if (!picks.length) return <Text style={styles.text}>{t('quickAdd.noWeekAvailability')}</Text>;
  // `isBest` compares objects, which works because `quickAddWeekPicks` filters and sorts the
  // scored days without copying them.
  return (
    <View style={styles.picks}>
      {picks.map((day) => (
        <DayPick
          key={day.date}
          day={day}
          hasJobs={!!week.data?.jobsByDate[day.date]}
          isToday={day.date === today}
          isBest={day === best}
          isChosen={day.date === chosen}
          onPress={() => choose(day.date)}
        />
      ))}
    </View>
  );
}

/**
 * Serves both as the line height of the reason and as its share of the reserved height, so the two
 * must stay equal.
 */
const BET_HEIGHT = 19;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    strip: { gap: Spacing.sm },
    heading: { flexDirection: 'row', alignItems: 'center' },
    arrow: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
    dimmed: { opacity: 0.3 },
    name: { flex: 1, ...boldText(17), textAlign: 'center', color: colors.textPrimary },
    range: { fontSize: 15, color: colors.textSecondary },
    // Keeps room for the picks, or the calendar would move under the thumb.
    place: { minHeight: PICK_HEIGHT + Spacing.sm + BET_HEIGHT, justifyContent: 'center', gap: Spacing.sm },
    picks: { flexDirection: 'row', gap: Spacing.sm },
    text: { fontSize: 14, lineHeight: BET_HEIGHT, textAlign: 'center', color: colors.textSecondary },
    bet: { fontWeight: '600', color: colors.textPrimary },
  });
