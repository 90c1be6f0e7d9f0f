/*
 * Shows one week of recorded hours with its total, a section for each day and a sheet to correct a
 * single line. useMyHours holds the state, and the range bar, the sections and the sheet read from
 * it and call back into it. The chosen start day and the loaded week are separate, so an older
 * week can stay on show under a banner when the chosen one isn't there. A line in editing goes to
 * the sheet, and saving it makes a draft that still has to be sent.
 */
import { useRef } from 'react';
import { StyleSheet, Text, View, type ViewInstance } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AppHeader } from '@/app/header/AppHeader';
import type { ScreenProps } from '@/app/navigation/routes';
import { InlineError } from '@/app/ui/InlineError';
import { FieldScrollView, type ScrollHandle } from '@/app/ui/KeyboardSafeScrollView';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { daysFrom } from '@/core/businessDay';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import { HoursCorrectionSheet } from './requests/correction/HoursCorrectionSheet';
import type { LineToCorrect, HoursCorrection } from './requests/correction/proposal';
import { DaySection } from './requests/myHours/DaySection';
import { lacksShiftStart, shiftIn, shiftMinutes } from './requests/myHours/lineState';
import { useMyHours } from './requests/myHours/useMyHours';
import type { HoursDraft } from './requests/store';
import type { HoursLine } from './requests/types';
import type { HoursWeek } from './requests/weeks';
import { hoursClock, hoursMinutes } from './requests/words';
import { RangeBar } from './ui/RangeBar';

/** How long a closing sheet covers the page. */
const SHEET_MS = 500;

/** What is recorded of the signed-in member's hours. They can ask the owner for corrections. */
export function MyHoursScreen({ route }: ScreenProps<'MyHours'>) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const { bottom } = useSafeAreaInsets();
  const hours = useMyHours(route.params);
  const { startDay, week, zone, drafts, isLoading, editing } = hours;
  // The two refs meet in onSave: the day sections are handed sendButton, and the page scrolls to
  // whatever it holds by then.
  const page = useRef<ScrollHandle>(null);
  const sendButton = useRef<ViewInstance>(null);
  // Counted from the loaded week and not from startDay, as the two differ while another week is on
  // its way and the lines belong to the loaded one.
  const days = week ? daysFrom(week.startDay, 7) : [];

  // With a week at hand, a failure only adds a retry row above it and loading shows in the pull
  // control. Without one, the page shows either the loading sign or the full failure message, as
  // the message waits until loading has ended.
  return (
    <View style={styles.screen}>
      <AppHeader title={t('crewHours.myHours')} />
      <RangeBar
        weeksOnly
        range={{ first: startDay, mode: 'week' }}
        onChange={({ first }) => hours.setStartDay(first)}
      />
      <FieldScrollView
        ref={page}
        refreshControl={
          <PullToReload refreshing={isLoading && !!week} onRefresh={() => void hours.reload()} />
        }
        contentContainerStyle={[styles.body, { paddingBottom: bottom + Spacing.lg }]}
      >
        {hours.hasFailed && week ? (
          <RetryRow message={t('crewHours.loadFailed')} onRetry={() => void hours.reload()} />
        ) : null}
        {week && !hours.isShownWeek ? (
          <InlineError variant="banner" message={t('timesheets.showingPriorRange')} />
        ) : null}
        {week ? <Totals week={week} days={days} /> : null}
        {week
          ? days.map((day) => (
              <DaySection key={day} day={day} week={week} hours={hours} sendButton={sendButton} />
            ))
          : null}
        {isLoading && !week ? <Loading /> : null}
        {hours.hasFailed && !isLoading && !week ? (
          <LoadFailed message={t('crewHours.loadFailed')} onRetry={() => void hours.reload()} />
        ) : null}
      </FieldScrollView>
      <HoursCorrectionSheet
        line={editing && correctedLine(editing)}
        draft={correctionOf(drafts.find(({ line }) => line.key === editing?.key))}
        zone={zone}
        onClose={() => hours.setEditing(null)}
        onSave={async (_line, values) => {
          // The timer starts once the draft is saved, so a save that throws leaves the page where
          // it is. By the time it fires the screen may be closed, and then page.current is null
          // and nothing scrolls.
          await hours.save(values);
          // The button stands below all jobs of the day. Members who don't see it take "Done" for sent.
          setTimeout(() => page.current?.show(sendButton.current), SHEET_MS);
        }}
      />
    </View>
  );
}

/**
 * Turns a recorded line into the form that the sheet takes. The kind "job_timer" becomes "job" and
 * other kinds pass unchanged; a missing or empty title is replaced by the word for a shift.
 */
const correctedLine = ({ key, day, targetKind, title, source, recorded }: HoursLine): LineToCorrect => ({
  key,
  date: day,
  kind: targetKind === 'job_timer' ? 'job' : targetKind,
  label: title || t('crewHours.shift'),
  source,
  ...recorded,
});

/**
 * Joins the proposed values with the reason, which a draft keeps beside them. Without a draft the
 * result is undefined.
 */
const correctionOf = (draft: HoursDraft | undefined): HoursCorrection | undefined =>
  draft && { ...draft.proposed, reason: draft.reason };

function Totals({ week: { lines, loadedAt, tzid }, days }: { week: HoursWeek; days: string[] }) {
  const styles = useThemedStyles(makeStyles);
  // Checked day by day, so that the start of a shift on Monday can't cover for one that is lacking
  // on Tuesday. Days without a shift are passed over, and a single day that lacks its start brings
  // up the warning for the whole week.
  const needsChecking = days
    .map((day) => lines.filter((line) => line.day === day))
    .some((ofDay) => shiftIn(ofDay) && lacksShiftStart(ofDay));
  return (
    <View>
      <Text style={styles.label}>{t('crewHours.recordedShiftHours')}</Text>
      <Text style={styles.total}>{hoursMinutes(shiftMinutes(lines))}</Text>
      <Text style={styles.hint}>{t('crewHours.recordedUntilApproval')}</Text>
      {needsChecking ? <Text style={styles.warning}>{t('crewHours.shiftNeedsChecking')}</Text> : null}
      <Text style={styles.hint}>{t('crewHours.lastUpdated', { time: hoursClock(loadedAt, tzid) })}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) => {
  const { label, hint } = textStyles(colors);
  // With flexGrow the content fills the page even when there is little to show, and a long week
  // can still scroll.
  return StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    body: { flexGrow: 1, gap: Spacing.md, padding: Spacing.md },
    label,
    hint,
    total: { ...boldText(28), color: colors.textPrimary },
    warning: { ...boldText(14), color: colors.warningText },
  });
};
