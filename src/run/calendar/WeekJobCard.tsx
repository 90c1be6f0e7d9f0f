/*
 * Draws a job as a card for a week column: name, lock and clash marks, detail lines, status and
 * price. Helpers turn the job into status, colours, time and lines, and the column's width decides
 * how much is said and in what size. The same facts are joined into one spoken label, since the
 * whole card is a single button. While its job is being moved, a looping animation rocks the card.
 */
import { memo, useEffect, useState } from 'react';
import { Animated, Platform, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Colors, Radius, Spacing } from '@/app/ui/theme';
import { wholeAmount } from '@/core/money';
import { useOfficePermissions } from '@/core/permissions';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { getJobCardStatus, hasScheduleConflict } from '../cards/cardStatus';
import { FULL_CARD_FROM, weekCardContent, weekCardTime, weekCardTone } from './weekCardContent';
import type { WeekRow } from './weekSchedule';

interface Props {
  job: WeekRow;
  /** Decides how much the card says. */
  columnWidth: number;
  onTap: (job: WeekRow) => void;
  /**
   * Left out where jobs can't be moved, as in the home panel's week.
   */
  onLongPress?: (job: WeekRow) => void;
  /** The user is choosing a new place for the job. */
  isMoving?: boolean;
  dimmed?: boolean;
  tzid?: string;
}

const LONG_PRESS_MS = 300;
/**
 * From this column width on, the card has wider padding and a larger name.
 */
const ROOMY_FROM = 240;
/** In a narrower column, "~10:30 am" doesn't fit in the usual size. */
const USUAL_TIME_FROM = 74;

/**
 * Memo compares the props one by one, so a callback made anew at each drawing of the parent would
 * draw all its cards again.
 */
export const WeekJobCard = memo(function WeekJobCard(props: Props) {
  const { job, columnWidth, onTap, onLongPress, isMoving = false, dimmed, tzid } = props;
  useLanguage();
  const { seeFinances } = useOfficePermissions();
  const rotate = useRocking(isMoving);
  const status = getJobCardStatus(job, tzid);
  // These are names of entries in Colors, not colours, and are looked up where the styles are set.
  const [background, foreground] = weekCardTone(status.state, job.payment_status);
  const time = weekCardTime(job);
  // The formatted time is handed in so that it comes back unchanged within the lines. The spoken
  // label and Line both find it there by comparing text.
  const { name, lines } = weekCardContent(
    { ...job, serviceType: job.service_type, time, fallbackName: t('term.job') },
    columnWidth,
  );
  // Either source is enough. The text of the warning itself isn't shown: the card has its icon and
  // speaks a fixed sentence.
  const clashes = hasScheduleConflict(job.diagnostics) || !!job.overlap_warning;
  const isNarrow = columnWidth < USUAL_TIME_FROM;
  // False without the right to see finances, which removes the price from both the card and the
  // spoken label. A missing price counts as 0, and 44.5 becomes "$45".
  const price = seeFinances && wholeAmount(job.price ?? 0);
  // Uses the client's full name, as `name` depends on the column's width. A line such as "Service
  // · 8:30 AM" is split and its time left out, because the time has been spoken already, with the
  // lock if there is one. A locked job that clashes gives name, locked time, warning, service,
  // status and price, in that order.
  const spoken = [
    job.clientName,
    job.fixed_start_time ? t('manualTime.lockedAt', { time }) : time,
    clashes && t('manualTime.checkSchedule'),
    ...lines.flatMap((line) => line.split(' · ')).filter((part) => part !== time),
    status.label,
    price,
  ];

  // Rocking and dimming belong to the outer view, so they combine with the fade that the button
  // inside shows when pressed. The transform is attached only while the job is moving, which
  // leaves a resting card level and at its normal size.
  return (
    <Animated.View
      style={[dimmed && styles.dimmed, isMoving && { transform: [{ rotate }, { scale: 1.03 }] }]}
    >
      <Pressable
        role="button"
        aria-label={spoken.filter(Boolean).join(', ')}
        onPress={() => onTap(job)}
        onLongPress={onLongPress && (() => onLongPress(job))}
        delayLongPress={LONG_PRESS_MS}
        style={({ pressed }) => [
          styles.card,
          columnWidth >= ROOMY_FROM && styles.roomy,
          { backgroundColor: Colors[background], borderLeftColor: Colors[foreground] },
          isMoving && styles.moving,
          pressed && styles.pressed,
        ]}
      >
        <View style={[styles.top, isNarrow && styles.wrapping]}>
          <Text
            numberOfLines={1}
            style={[
              styles.name,
              columnWidth >= ROOMY_FROM && boldText(17),
              status.strikethrough && styles.struck,
            ]}
          >
            {name}
          </Text>
          {job.fixed_start_time ? (
            <Icon name="lock-closed" size={11} color={clashes ? Colors.danger : Colors.warningText} />
          ) : null}
          {clashes ? <Icon name="alert-circle" size={12} color={Colors.danger} /> : null}
        </View>
        {lines.map((line, index) => (
          <Line key={index} text={line} time={time} small={isNarrow} />
        ))}
        <View style={columnWidth >= FULL_CARD_FROM && styles.foot}>
          <Text
            numberOfLines={1}
            style={[styles.status, isNarrow && styles.smallStatus, { color: Colors[foreground] }]}
          >
            {status.label}
          </Text>
          {price ? (
            <Text adjustsFontSizeToFit numberOfLines={1} style={styles.price}>
              {price}
            </Text>
          ) : null}
        </View>
      </Pressable>
    </Animated.View>
  );
});

/** A time is never cut: it may take two lines. If it shares a line with the service, only the service is cut. */
function Line({ text, time, small }: { text: string; time: string; small: boolean }) {
  // For "Service · 8:30 AM" the end is " · 8:30 AM", and "Service" alone can be cut. A line that
  // is just the time has no separator, so the end is empty and the text may take two lines.
  const end = text.endsWith(` · ${time}`) ? ` · ${time}` : '';
  // The length is subtracted explicitly because the end may be empty: slice(0, -0) would return
  // nothing instead of the whole text.
  return (
    <View style={styles.row}>
      <Text
        numberOfLines={text === time ? 2 : 1}
        style={[styles.line, styles.shrinking, small && styles.small]}
      >
        {text.slice(0, text.length - end.length)}
      </Text>
      {end ? <Text style={[styles.line, styles.whole]}>{end}</Text> : null}
    </View>
  );
}

/**
 * Runs a value from 0 to 1 again and again while on, and returns it as an angle. Switching off or
 * unmounting stops the loop and puts the value back to 0, so the next move starts from a level
 * card.
 */
function useRocking(isOn: boolean) {
  // State with an initialiser keeps one animated value for the card's lifetime; a new one at each
  // drawing would cut the running loop off from the view.
  const [cycle] = useState(() => new Animated.Value(0));

  useEffect(() => {
    if (!isOn) return;
    // Browsers have no native driver, so the web animates in JavaScript. An endless loop that
    // counted as an interaction would hold up work that waits for interactions to end.
    const driver = { useNativeDriver: Platform.OS !== 'web', isInteraction: false };
    // The even pace replaces the default easing, which would slow down at both ends of each cycle
    // of 220 ms.
    const rocking = Animated.loop(
      Animated.timing(cycle, { toValue: 1, duration: 220, easing: (time) => time, ...driver }),
    );
    rocking.start();
    return () => {
      rocking.stop();
      cycle.setValue(0);
    };
  }, [isOn, cycle]);

  // The card leans to 1.5 degrees in the first 110 ms, then swings through level at three quarters
  // of the cycle to -1.5 degrees at its end.
  return cycle.interpolate({ inputRange: [0, 0.5, 1], outputRange: ['0deg', '1.5deg', '-1.5deg'] });
}

/**
 * `moving` follows the status colours in the card's style list and sets the left border as well,
 * because a side's own colour wins over `borderColor`. `shrinking` and `whole` make the service
 * give way before the time in a shared row.
 */
const styles = StyleSheet.create({
  dimmed: { opacity: 0.45 },
  pressed: { opacity: 0.7 },
  card: {
    minHeight: 48,
    paddingVertical: Spacing.xs,
    paddingLeft: Spacing.xs,
    paddingRight: 2,
    borderWidth: 1,
    borderLeftWidth: 3,
    borderColor: 'transparent',
    borderRadius: Radius.sm,
    // Keeps a long press from selecting text in a browser.
    userSelect: 'none',
  },
  roomy: { paddingVertical: Spacing.sm, paddingLeft: 12, paddingRight: 12 },
  moving: { borderColor: Colors.primary, borderLeftColor: Colors.primary },
  top: { flexDirection: 'row', alignItems: 'center', gap: 2 },
  wrapping: { flexWrap: 'wrap' }, // the marks go below a name that needs the whole width
  name: { flexShrink: 1, ...boldText(14), color: Colors.textPrimary },
  struck: { textDecorationLine: 'line-through' },
  line: { fontSize: 12, lineHeight: 16, color: Colors.textSecondary },
  small: { fontSize: 10.5, letterSpacing: -0.2 },
  row: { flexDirection: 'row' },
  shrinking: { flexShrink: 1 },
  whole: { flexShrink: 0 },
  foot: {
    flexDirection: 'row',
    alignItems: 'baseline',
    justifyContent: 'space-between',
    gap: Spacing.xs,
    paddingRight: 2,
  },
  status: { flexShrink: 1, fontSize: 11, lineHeight: 15, fontWeight: '600' },
  smallStatus: { fontSize: 10, letterSpacing: -0.2 },
  price: { ...boldText(13), marginTop: 2, color: Colors.textPrimary },
});
