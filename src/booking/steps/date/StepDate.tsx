import { type ReactNode, useMemo } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { getBusinessToday, isoDayWeekday } from '@/core/businessDay';
import { MonthCalendar } from '@/app/ui/MonthCalendar';
import { RetryRow } from '@/app/ui/RetryRow';
import { Section } from '@/app/ui/Section';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useSameValue } from '@/app/ui/useSameValue';
import { getCachedBusinessId } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { StepFooter } from '@/app/ui/StepFooter';
import { StepTitle } from '@/app/ui/StepTitle';
import { Waiting, Warning } from '../workload/Notices';
import { useQuickAddWorkload } from '../workload/useQuickAddWorkload';
import { workloadMarks } from '../workload/workloadMarks';
import { ChosenDay } from './ChosenDay';
import type { StepDateProps } from './types';
import { type DayChoice, useDayChoice } from './useDayChoice';
import { WeekStrip } from './WeekStrip';

/** The job's day: one of the week's best, or another from the calendar. */
export function StepDate(props: StepDateProps) {
  useLanguage();
  return props.lockedDate ? <AgreedDate {...props} lockedDate={props.lockedDate} /> : <OpenDate {...props} />;
}

function OpenDate(props: StepDateProps) {
  const choice = useDayChoice(props);
  const { chosen, week } = choice;
  return (
    <Frame {...props} canGoOn={!!chosen}>
      <WeekStrip choice={choice} isDirectionKnown={!!props.routeDirection} />
      <Calendar choice={choice} homePos={props.homePos} />
      {chosen ? (
        <>
          <DayWarnings day={chosen} inactiveDows={week.data?.inactiveDows} />
          <ChosenDay {...props} date={chosen} />
        </>
      ) : props.loadingSchedule || week.loading ? (
        <Waiting text={t('quickAdd.loadingSchedule')} />
      ) : null}
    </Frame>
  );
}

function AgreedDate(props: StepDateProps & { lockedDate: string }) {
  const styles = useThemedStyles(makeStyles);
  const day = new Date(props.lockedDate).toLocaleDateString(getDateLocale(), {
    dateStyle: 'full',
    timeZone: 'UTC',
  });
  return (
    <Frame {...props} canGoOn={!!props.date}>
      <View style={styles.agreed}>
        <Section title={t('quickAdd.agreedStartDate')}>
          <Text style={styles.title}>{day}</Text>
        </Section>
      </View>
      {props.date ? (
        <>
          <AgreedDayWarnings day={props.date} />
          <ChosenDay {...props} date={props.date} />
        </>
      ) : null}
    </Frame>
  );
}

function AgreedDayWarnings({ day }: { day: string }) {
  const { data } = useQuickAddWorkload(getCachedBusinessId(), day, day);
  return <DayWarnings day={day} inactiveDows={data?.inactiveDows} />;
}

function Frame({
  canGoOn,
  onBack,
  onNext,
  children,
}: StepDateProps & { canGoOn: boolean; children: ReactNode }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.step}>
      <ScrollView contentContainerStyle={styles.content}>
        <StepTitle title={t('quickAdd.when')} />
        {children}
      </ScrollView>
      <StepFooter onBack={onBack} isDisabled={!canGoOn} onNext={onNext} />
    </View>
  );
}

function Calendar({ choice, homePos }: { choice: DayChoice } & Pick<StepDateProps, 'homePos'>) {
  const { month, monthLoad, week, chosen, chooseWithWeek, showMonthOf } = choice;
  const styles = useThemedStyles(makeStyles);
  const businessId = getCachedBusinessId();
  const home = useSameValue(homePos);
  const { data, ready, error, loading, retry } = monthLoad;
  const marks = useMemo(
    () => workloadMarks(ready ? data : null, month, home, businessId),
    [ready, data, month, home, businessId],
  );
  return (
    <>
      {/* If the week couldn't be read either, the notice above already retries both reads. */}
      {error && !week.error ? (
        <RetryRow action="" message={t('quickAdd.scheduleLoadError')} onRetry={retry} />
      ) : null}
      <View style={styles.calendar}>
        <MonthCalendar
          month={month}
          selected={chosen}
          marks={marks}
          isLoading={loading}
          onSelect={chooseWithWeek}
          onMonthChange={showMonthOf}
        />
      </View>
    </>
  );
}

const DayWarnings = ({ day, inactiveDows }: { day: string; inactiveDows?: ReadonlySet<number> }) => (
  <>
    {day < getBusinessToday() ? <Warning text={t('quickAdd.dateInPast')} /> : null}
    {inactiveDows?.has(isoDayWeekday(day)) ? <Warning text={t('quickAdd.inactiveDay')} /> : null}
  </>
);

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: { flex: 1, backgroundColor: colors.bgCard },
    content: { gap: Spacing.sm, padding: Spacing.md },
    title: { ...boldText(20), color: colors.textPrimary },
    calendar: { borderWidth: 1, borderColor: colors.border, borderRadius: Radius.md },
    agreed: {
      marginVertical: Spacing.xs,
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
  });
