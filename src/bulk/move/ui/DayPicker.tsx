import { Text } from 'react-native';
import { Loading } from '@/app/ui/Loading';
import { MonthCalendar } from '@/app/ui/MonthCalendar';
import { useTextStyles } from '@/app/ui/textStyles';
import { useTheme } from '@/app/ui/theme';
import { ChoiceCard } from '@/app/ui/ChoiceCard';
import { Notice } from '@/app/ui/Notice';
import { t, tPlural } from '@/i18n/messages';
import { dayLabel } from '../dayLabel';
import type { DestinationDay } from '../flow/state';
import { hoursOf, namesLine } from '../summaries';
import type { MoveJobsFlowState } from '../useMoveJobsFlow';

/** The day to move to or swap with, what it holds, and whether later visits move too. */
export function DayPicker({ flow }: { flow: MoveJobsFlowState }) {
  const texts = useTextStyles();
  const { danger } = useTheme();
  const { dest } = flow;
  return (
    <>
      <Text role="heading" style={texts.label}>
        {t('phaseM1.pickTheDay')}
      </Text>
      <MonthCalendar
        selected={flow.target}
        minDate={flow.minDate}
        marks={{ [flow.date]: { dotColor: danger } }}
        onSelect={flow.pickDate}
      />
      {flow.destLoading ? <Loading /> : null}
      {dest ? <Notice tone="primary" text={daySummary(flow, dest)} /> : null}
      {dest && flow.scopeJobs.length ? <ScopeChoice flow={flow} dest={dest} /> : null}
    </>
  );
}

function daySummary(flow: MoveJobsFlowState, dest: DestinationDay): string {
  const [date, count] = [dayLabel(dest.date), dest.pending.length];
  const now = count
    ? tPlural('calendar.targetDayHasJobs', count, { date, hours: hoursOf(dest.pending) })
    : t('calendar.targetDayEmpty', { date });
  const after =
    flow.choice === 'swap'
      ? t('calendar.destMovesToSource', { target: date, count, source: dayLabel(flow.date) })
      : tPlural('calendar.targetWillHaveJobsCount', count + (flow.dayPlan?.moves.length ?? 0), { date });
  return `${now}\n${after}`;
}

function ScopeChoice({ flow, dest }: { flow: MoveJobsFlowState; dest: DestinationDay }) {
  const texts = useTextStyles();
  const isSwap = flow.choice === 'swap';
  const [nextDay, ...otherDays] = new Set(flow.scopeJobs.map(({ id }) => dest.nextVisitDays.get(id)));
  return (
    <>
      <Text style={texts.label}>{tPlural('calendar.ofTheseRepeat', flow.scopeJobs.length)}</Text>
      <ChoiceCard
        icon="today-outline"
        title={t('calendar.moveThisVisitOnly')}
        detail={t('calendar.nextVisitStaysOn', {
          date: nextDay && !otherDays.length ? dayLabel(nextDay) : t('calendar.theSameDays'),
        })}
        checked={!flow.every}
        onPress={() => flow.setEvery(false)}
      />
      <ChoiceCard
        icon="repeat"
        title={t('calendar.moveEveryVisitFromNow')}
        detail={
          isSwap
            ? t('calendar.twoDaysBecomeNewRunDays')
            : t('calendar.targetBecomesNewDay', { date: dayLabel(dest.date) })
        }
        checked={flow.every}
        onPress={() => flow.setEvery(true)}
      />
      {flow.every ? <Text style={texts.hint}>{namesLine(flow.scopeJobs)}</Text> : null}
    </>
  );
}
