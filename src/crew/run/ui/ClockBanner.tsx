import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Colors, Radius, Spacing } from '@/app/ui/theme';
import { resolveBusinessTz } from '@/core/businessDay';
import type { TimeEntry } from '@/core/offline/caches';
import { isShiftOpen, shiftDisplayEnd } from '@/hours/clockEntry';
import { timeOfDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { formatElapsedSince } from '@/jobs/job';
import { useTapPause } from '@/run/home/list/useTapPause';
import { useMinuteTick } from '@/timer/useTimerAutomation';

interface Props {
  /** Today's shift. */
  entry: TimeEntry | null;
  onClockIn: () => void;
  onClockOut: () => void;
  onViewHours: () => void;
}

/** Shows, readable at arm's length, whether the member is clocked in. */
export function ClockBanner({ entry, onClockIn, onClockOut, onViewHours }: Props) {
  const isOpen = isShiftOpen(entry);
  const now = useMinuteTick(isOpen);
  // The second half of a double tap on "Clock in" would end the shift, and a day has only one.
  const isSettling = useTapPause('shift', [String(isOpen)]);
  if (!entry) {
    return (
      <Pressable
        role="button"
        onPress={onClockIn}
        style={({ pressed }) => [styles.banner, styles.off, pressed && styles.pressed]}
      >
        <Icon name="time-outline" size={30} color={Colors.white} />
        <View style={styles.texts}>
          <Text style={styles.title}>{t('crew.clockIn')}</Text>
          <Text style={styles.line}>{t('crew.startYourDay')}</Text>
        </View>
        <Icon name="chevron-forward" size={24} color={Colors.white} />
      </Pressable>
    );
  }
  if (isOpen) {
    return (
      <Pressable
        role="button"
        disabled={isSettling}
        onPress={onClockOut}
        style={({ pressed }) => [styles.banner, styles.on, pressed && styles.pressed]}
      >
        <View style={styles.dot} />
        <View style={styles.texts}>
          <View style={styles.split}>
            <Text style={[styles.title, styles.whole]}>
              {formatElapsedSince(entry.clock_in, now) ?? '0m'}
            </Text>
            <Text style={styles.side}>{t('crew.tapToClockOut')}</Text>
          </View>
          <Text style={styles.line}>{openText(entry)}</Text>
        </View>
      </Pressable>
    );
  }
  const duration = formatElapsedSince(entry.clock_in, Date.parse(entry.clock_out ?? '')) ?? '';
  return (
    <View style={[styles.banner, styles.over]}>
      <Text style={[styles.title, styles.texts]}>{t('crew.shiftEnded', { duration })}</Text>
      <Pressable
        role="button"
        onPress={onViewHours}
        style={({ pressed }) => [styles.hours, pressed && styles.pressed]}
      >
        <Text style={styles.side}>{t('crewHours.viewHours')}</Text>
      </Pressable>
    </View>
  );
}

/** "Clocked in 7:05 am". If the shift was ended automatically, also "Auto end 3:30 pm · may extend". */
function openText(entry: TimeEntry): string {
  const time = entry.clock_in ? timeOfDay(entry.clock_in, resolveBusinessTz()) : '';
  const { kind, end } = shiftDisplayEnd(entry, true);
  return (
    t(entry.source === 'auto' ? 'crew.clockedInAutoAt' : 'crew.clockedInAt', { time }) +
    (kind === 'provisional' ? t('crew.autoEndSoFar', { time: timeOfDay(end, resolveBusinessTz()) }) : '')
  );
}

const styles = StyleSheet.create({
  banner: {
    minHeight: 72,
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.md,
    marginHorizontal: Spacing.md,
    marginBottom: Spacing.md,
    paddingHorizontal: Spacing.md,
    paddingVertical: Spacing.sm,
    borderRadius: Radius.md,
  },
  off: { backgroundColor: Colors.danger },
  on: { backgroundColor: Colors.successStrong },
  over: { backgroundColor: Colors.textPrimary },
  pressed: { opacity: 0.7 },
  dot: { width: 14, height: 14, borderRadius: 7, backgroundColor: Colors.white },
  texts: { flex: 1 },
  title: { ...boldText(20), color: Colors.white },
  whole: { flexShrink: 0 },
  line: { ...boldText(15), color: Colors.white },
  split: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: Spacing.md },
  side: { flexShrink: 1, ...boldText(15), textAlign: 'right', color: Colors.white },
  hours: { minHeight: 48, justifyContent: 'center', paddingLeft: Spacing.sm },
});
