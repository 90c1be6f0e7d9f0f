/*
 * Draws one day of a week view: a header with title, number of jobs and load, above a scrolling
 * list of job cards. It keeps no state; data and move mode come in as props, and taps leave
 * through callbacks. In move mode there is a slot before each card and one after the last, and
 * tapping a slot reports the day and the place. An empty day is called free only if its jobs are
 * neither loading nor unavailable.
 */
import { Fragment, memo } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { isIsoDay } from '@/core/businessDay';
import { Icon } from '@/app/ui/Icon';
import { boldText, Colors, Spacing } from '@/app/ui/theme';
import { weekdayAndDay } from '@/i18n/dates';
import { useLanguage } from '@/i18n/language';
import { t, tPlural } from '@/i18n/messages';
import { type DayCapacity, formatHours } from '@/scheduling/capacity';
import { WeekJobCard } from './WeekJobCard';
import type { WeekRow } from './weekSchedule';

export interface WeekDayColumnProps {
  isoDate: string;
  jobs: readonly WeekRow[];
  capacity: DayCapacity;
  columnWidth: number;
  columnHeight: number;
  isToday: boolean;
  /** The user is choosing a new place for a job: there are slots between the cards. */
  moveMode: boolean;
  /**
   * Counts only in move mode, when this job's card rocks and the others are dimmed. In a column
   * that doesn't hold the job, all cards are dimmed.
   */
  movingJobId: string | null;
  onTapJob: (job: WeekRow) => void;
  onLongPressJob?: (job: WeekRow) => void;
  /** Called for a tapped slot. `index` counts the cards above it, the moving one included. */
  onDrop: (isoDate: string, index: number) => void;
  /**
   * Turns the header into a button. Without it the header is plain text.
   */
  onSelectDay?: (isoDate: string) => void;
  /** The jobs are the phone's copy, so an empty day may not be free. */
  unavailable?: boolean;
  /**
   * Goes before `unavailable` in the text of an empty day. Neither flag changes a column that has
   * jobs.
   */
  loading?: boolean;
  tzid?: string;
}

/**
 * From this column width on, the header has room for the capacity phrase: "Plenty of room · 1h
 * 35m" at 110, but only "1h 35m" at 109.
 */
const WIDE_FROM = 110;
/** From this column width on, a title such as "Mon 12" fits in the usual letter size. */
const USUAL_TITLE_FROM = 76;

/** One day of a week view. Pass the same callbacks each time, or it is drawn again. */
export const WeekDayColumn = memo(function WeekDayColumn(props: WeekDayColumnProps) {
  const { isoDate, jobs, columnWidth, columnHeight, moveMode, movingJobId, onDrop } = props;
  useLanguage();
  // Text that isn't an ISO day is shown as it stands and never reaches the date formatter.
  const label = isIsoDay(isoDate) ? weekdayAndDay(isoDate) : isoDate;
  // The spoken position starts at 1, the reported index at 0. With two cards the indexes are 0, 1
  // and 2. The moving card stays in the list and is counted, so whoever handles `onDrop` must
  // allow for it when a job moves within its own day.
  const slot = (index: number) =>
    moveMode ? (
      <DropSlot
        label={t('calendar.dropSlot', { day: label, position: index + 1 })}
        onPress={() => onDrop(isoDate, index)}
      />
    ) : null;

  // In move mode an empty day shows one slot, with index 0, in place of the empty text. The cards
  // are keyed by job id, so a card keeps its state when the order changes.
  return (
    <View
      role="group"
      aria-label={label}
      style={[styles.column, { width: columnWidth, height: columnHeight }]}
    >
      <DayHeader {...props} label={label} />
      <ScrollView
        nestedScrollEnabled
        showsVerticalScrollIndicator={false}
        contentContainerStyle={styles.body}
      >
        {jobs.map((job, index) => (
          <Fragment key={job.id}>
            {slot(index)}
            <WeekJobCard
              job={job}
              columnWidth={columnWidth}
              isMoving={moveMode && job.id === movingJobId}
              dimmed={moveMode && job.id !== movingJobId}
              onTap={props.onTapJob}
              onLongPress={props.onLongPressJob}
              tzid={props.tzid}
            />
          </Fragment>
        ))}
        {slot(jobs.length)}
        {jobs.length || moveMode ? null : <Text style={styles.empty}>{emptyText(props)}</Text>}
      </ScrollView>
    </View>
  );
});

function emptyText({ loading, unavailable }: WeekDayColumnProps): string {
  if (loading) return t('calendar.loadingSchedule');
  return t(unavailable ? 'calendar.noSavedJobs' : 'calendar.dayFree');
}

function DayHeader(props: WeekDayColumnProps & { label: string }) {
  const { isoDate, label, jobs, capacity, columnWidth, isToday, onSelectDay } = props;
  // An empty list proves nothing while jobs are loading or come from the phone's copy. The header
  // then has a neutral stripe and a dash, not the colour and phrase of a free day. One known job
  // is enough to show the capacity as given.
  const isUnknown = !jobs.length && (props.unavailable || props.loading);
  const accent = {
    height: isToday ? 4 : 3,
    backgroundColor: isUnknown ? Colors.borderStrong : capacity.color,
  };
  // Below 76 the title gets smaller letters and the header less side padding; the title may shrink
  // further to stay on one line.
  const isNarrow = columnWidth < USUAL_TITLE_FROM;
  const header = [styles.header, isNarrow && styles.narrowHeader];
  // Spoken as one label in place of the separate texts. The capacity phrase is included at any
  // width, also where the column is too narrow to show it. Parts that are false are dropped when
  // the list is joined.
  const spoken = [
    label,
    capacity.phrase,
    jobs.length > 0 && tPlural('calendar.jobsCount', jobs.length),
    bookedHours(capacity),
  ];
  // Built once for both forms of the header, so the tappable and the plain one can't drift apart.
  const content = (
    <>
      <View style={[styles.accent, accent]} />
      <View style={styles.titleRow}>
        <Text
          adjustsFontSizeToFit
          numberOfLines={1}
          style={[styles.day, isNarrow && boldText(12), isToday && styles.today]}
        >
          {label}
        </Text>
        {jobs.length ? <Text style={styles.count}>{jobs.length}</Text> : null}
      </View>
      <Text numberOfLines={1} style={styles.load}>
        {(!isUnknown && capacityText(capacity, columnWidth)) || '—'}
      </Text>
    </>
  );
  return onSelectDay ? (
    <Pressable
      role="button"
      aria-label={spoken.filter(Boolean).join(', ')}
      onPress={() => onSelectDay(isoDate)}
      style={({ pressed }) => [header, pressed && styles.pressed]}
    >
      {content}
    </Pressable>
  ) : (
    <View style={header}>{content}</View>
  );
}

/**
 * False, not "0h", when nothing is booked, so that both lists that use it can filter it out.
 */
const bookedHours = ({ bookedMinutes }: DayCapacity) => bookedMinutes > 0 && formatHours(bookedMinutes);

/**
 * Either part can be missing. At a width of 109 with nothing booked both are, and the empty string
 * makes the header fall back to its dash.
 */
const capacityText = (capacity: DayCapacity, columnWidth: number): string =>
  [columnWidth >= WIDE_FROM && capacity.phrase, bookedHours(capacity)].filter(Boolean).join(' · ');

/**
 * Widens the touch area beyond the visible slot: one of 48 in height can take taps over as much as
 * 64.
 */
const SLOT_REACH = { top: 8, bottom: 8, left: 6, right: 6 };

const DropSlot = ({ label, onPress }: { label: string; onPress: () => void }) => (
  <Pressable
    role="button"
    aria-label={label}
    hitSlop={SLOT_REACH}
    onPress={onPress}
    style={({ pressed }) => [styles.slot, pressed && styles.pressed]}
  >
    <View style={styles.slotLine} />
    <Icon name="chevron-forward" size={16} color={Colors.primary} />
    <View style={styles.slotLine} />
  </Pressable>
);

/**
 * The accent stripe is positioned outside the flow, so today's height of 4 instead of 3 doesn't
 * push the title down. The title may shrink within its row, which leaves room for the number of
 * jobs.
 */
const styles = StyleSheet.create({
  column: { borderRightWidth: 1, borderColor: Colors.border, backgroundColor: Colors.bgCard },
  header: {
    minHeight: 52,
    justifyContent: 'center',
    paddingTop: Spacing.xs,
    paddingHorizontal: 5,
    borderBottomWidth: 1,
    borderColor: Colors.border,
    backgroundColor: Colors.bgCanvas,
  },
  narrowHeader: { paddingHorizontal: 2 },
  pressed: { opacity: 0.6 },
  accent: { position: 'absolute', top: 0, left: 0, right: 0 },
  titleRow: { flexDirection: 'row', alignItems: 'baseline', justifyContent: 'space-between', gap: 2 },
  day: { flexShrink: 1, ...boldText(14), color: Colors.textPrimary },
  today: { color: Colors.primary },
  count: { fontSize: 11, color: Colors.textSecondary },
  load: { fontSize: 11, lineHeight: 15, color: Colors.textSecondary },
  body: { gap: Spacing.xs, padding: 3, paddingBottom: Spacing.xl },
  empty: { marginTop: Spacing.md, fontSize: 12, textAlign: 'center', color: Colors.textSecondary },
  slot: { minHeight: 48, flexDirection: 'row', alignItems: 'center' },
  slotLine: { flex: 1, height: 2, borderRadius: 1, backgroundColor: Colors.primary },
});
