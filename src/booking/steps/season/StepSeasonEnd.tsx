import { useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { getBusinessToday, isIsoDay, monthOf } from '@/core/businessDay';
import { chosenState } from '@/app/ui/chosenState';
import { type DayMark, MonthCalendar } from '@/app/ui/MonthCalendar';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { getCachedBusinessId } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { frequencyLabel, t, tPlural } from '@/i18n/messages';
import type { MaybePlaced } from '@/scheduling/travel';
import { shortDate, visitDate } from '@/seasonal/format';
import {
  deriveSeasonVisits,
  latestSeasonFinish,
  quickPickFor,
  type SeasonQuickPick,
  seasonQuickPicks,
} from '@/seasonal/schedule';
import { StepFooter } from '@/app/ui/StepFooter';
import { StepTitle } from '@/app/ui/StepTitle';
import { useMonthWorkload } from '../workload/useQuickAddWorkload';
import { workloadMarks } from '../workload/workloadMarks';

export interface StepSeasonEndProps {
  firstVisit: string;
  frequency: string;
  finish: string | null;
  setFinish: (day: string) => void;
  /** Where the run starts, to work out each day's load. */
  homePos?: MaybePlaced | null;
  onNext: () => void;
  onBack: () => void;
}

/** Roughly when the season finishes, and how many visits that makes. */
export function StepSeasonEnd(props: StepSeasonEndProps) {
  const { firstVisit, frequency, finish, setFinish } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const picks = seasonQuickPicks(firstVisit, frequency);
  const latest = latestSeasonFinish(firstVisit);
  const isTooLong = !!finish && !!latest && finish > latest;
  const season = isTooLong ? null : deriveSeasonVisits(firstVisit, frequency, finish);
  const cadence = frequencyLabel(frequency);
  const [month, setMonth] = useState(() =>
    monthOf([finish, firstVisit].find(isIsoDay) ?? getBusinessToday()),
  );

  function choose(day: string): void {
    setFinish(day);
    setMonth(monthOf(day));
  }

  return (
    <View style={styles.step}>
      <ScrollView contentContainerStyle={styles.content}>
        <StepTitle
          title={t('seasonals.finishTitle')}
          hint={t('seasonals.finishHelper', { cadence: cadence.toLowerCase() })}
        />
        <View style={styles.picks}>
          {picks.map((pick) => (
            <QuickPick
              key={pick.months}
              pick={pick}
              isChosen={pick === quickPickFor(picks, finish)}
              onPress={() => choose(pick.date)}
            />
          ))}
        </View>
        <FinishCalendar {...props} latest={latest} month={month} setMonth={setMonth} setFinish={choose} />
      </ScrollView>

      <View aria-live="polite" style={styles.summary}>
        {season ? (
          <>
            <Text style={styles.visits}>{tPlural('seasonals.visitCountPlural', season.visits)}</Text>
            <Text style={styles.hint}>
              {t('seasonals.visitSpan', {
                cadence,
                first: visitDate(firstVisit),
                last: visitDate(season.lastVisit),
              })}
            </Text>
            {season.visits === 1 ? <Text style={styles.warning}>{t('seasonals.oneVisitHint')}</Text> : null}
          </>
        ) : (
          <Text style={isTooLong ? styles.warning : styles.hint}>
            {t(isTooLong ? 'quickAdd.seasonalTooLong' : 'seasonals.pickFinishHint')}
          </Text>
        )}
      </View>
      <StepFooter
        onBack={props.onBack}
        nextLabel={t('seasonals.reviewNext')}
        leadsOn
        isDisabled={!season}
        onNext={props.onNext}
      />
    </View>
  );
}

interface PickProps {
  pick: SeasonQuickPick;
  isChosen: boolean;
  onPress: () => void;
}

function QuickPick({ pick, isChosen, onPress }: PickProps) {
  const styles = useThemedStyles(makeStyles);
  const months = t('seasonals.aboutMonths', { count: pick.months });
  const details = [shortDate(pick.date), tPlural('seasonals.visitCountPlural', pick.visits)];
  return (
    <Pressable
      role="button"
      aria-label={[months, ...details].join(', ')}
      {...chosenState(isChosen)}
      onPress={onPress}
      style={({ pressed }) => [styles.pick, isChosen && styles.chosen, pressed && styles.pressed]}
    >
      <Text style={[styles.months, isChosen && styles.chosenText]}>{months}</Text>
      {details.map((detail) => (
        <Text key={detail} style={[styles.hint, isChosen && styles.chosenText]}>
          {detail}
        </Text>
      ))}
    </Pressable>
  );
}

interface CalendarProps extends StepSeasonEndProps {
  latest: string | null;
  month: string;
  setMonth: (month: string) => void;
}

function FinishCalendar({ firstVisit, finish, setFinish, homePos, latest, month, setMonth }: CalendarProps) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const businessId = getCachedBusinessId();
  const { data, ready, loading } = useMonthWorkload(businessId, month);
  const marks: Record<string, DayMark> = {
    ...workloadMarks(ready ? data : null, month, homePos, businessId),
    [firstVisit]: { dotColor: colors.success },
  };
  if (finish) marks[finish] = { ...marks[finish], disabled: false };
  return (
    <View style={styles.calendar}>
      <MonthCalendar
        month={month}
        selected={finish}
        marks={marks}
        isLoading={loading}
        minDate={firstVisit}
        maxDate={latest ?? undefined}
        onSelect={setFinish}
        onMonthChange={(day) => setMonth(monthOf(day))}
      />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: { flex: 1, backgroundColor: colors.bgCard },
    content: { gap: Spacing.md, padding: Spacing.md, paddingBottom: 0 },
    hint: textStyles(colors).hint,
    warning: { fontSize: 14, lineHeight: 19, color: colors.warningText },
    picks: { flexDirection: 'row', gap: Spacing.sm },
    pick: {
      flex: 1,
      alignItems: 'center',
      paddingVertical: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    chosen: { backgroundColor: colors.textPrimary },
    pressed: { opacity: 0.5 },
    months: { ...boldText(17), color: colors.textPrimary, textAlign: 'center' },
    chosenText: { color: colors.bgCard },
    calendar: { marginHorizontal: -Spacing.sm, marginTop: -Spacing.md },
    summary: {
      gap: 2,
      paddingHorizontal: Spacing.md,
      paddingVertical: 12,
      backgroundColor: colors.bgTertiary,
    },
    visits: { ...boldText(24), color: colors.textPrimary },
  });
