import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Notice } from '@/app/ui/Notice';
import { ProgressBar } from '@/app/ui/ProgressBar';
import { SheetContent } from '@/app/ui/SheetContent';
import { useTextStyles } from '@/app/ui/textStyles';
import { t, tPlural } from '@/i18n/messages';
import { dayLabel } from '../dayLabel';
import { chosenPlanOf } from '../flow/state';
import { doubleBooked } from '../movePlan';
import { caveatsOf, nameOf, namesLine } from '../summaries';
import type { MoveJobsFlowState } from '../useMoveJobsFlow';
import { Bullets } from './Bullets';
import { LeftBehind } from './LeftBehind';
import { PushAlongDetail, type PushedListProps } from './PushAlongDetail';

interface Props extends PushedListProps {
  flow: MoveJobsFlowState;
  ownerId: string | null;
  crewNames: Readonly<Record<string, string>>;
}

export function ConfirmStep({ flow, ownerId, crewNames, ...pushedList }: Props) {
  const texts = useTextStyles();
  const { choice, dest, pushPlan } = flow;
  const { moves = [], left = [], error } = chosenPlanOf(flow) ?? {};
  const count = pushPlan ? pushPlan.tickedCount : moves.length;
  const days = { source: dayLabel(flow.date), target: dayLabel(pushPlan?.firstDate ?? flow.target ?? '') };
  const isSwap = choice === 'swap';
  const headline = isSwap
    ? t('phaseM1.moveSwap', days)
    : tPlural(choice === 'bestSpots' ? 'phaseM1.moveBestSpots' : 'phaseM1.movePickDay', count, {
        date: days.target,
      });
  const names = namesLine(choice === 'pickDay' ? moves.map(({ job }) => job) : flow.affectedJobs);
  const doubled = choice === 'pickDay' && dest ? doubleBooked(moves, dest.pending) : [];
  const someMoveAlone = flow.every && moves.some(({ job, scope }) => job.frequency && scope === 'this_one');

  return (
    <SheetContent
      footer={
        <>
          {/* Somebody who comes here by the step's chip hasn't seen the plan's error yet. */}
          <InlineError message={flow.moveError ?? error} />
          {flow.following ? (
            <>
              <Text style={texts.body}>{t('phaseM1.seriesFollow', flow.following)}</Text>
              <ProgressBar percent={(flow.following.done / flow.following.total) * 100} />
            </>
          ) : null}
          <Button
            variant="success"
            label={isSwap ? t('phaseM1.swapButton') : tPlural('phaseM1.moveButton', count)}
            disabled={!count}
            busy={flow.busy}
            onPress={flow.confirm}
          />
        </>
      }
    >
      <Text role="heading" style={texts.heading}>
        {headline}
      </Text>
      {pushPlan ? <PushAlongDetail plan={pushPlan} {...pushedList} /> : null}
      {isSwap && dest ? (
        <Text style={texts.body}>{tPlural('phaseM1.swapDetail', dest.pending.length, days)}</Text>
      ) : null}
      {names && choice !== 'bestSpots' ? <Text style={texts.label}>{names}</Text> : null}
      {doubled.length ? (
        <Notice
          tone="warning"
          text={t('phaseM1.twiceThere', { date: days.target, names: namesLine(doubled) })}
        />
      ) : null}
      {flow.plan?.days.map(({ date }) => (
        <Bullets
          key={date}
          title={dayLabel(date)}
          lines={moves.filter(({ toDate }) => toDate === date).map(({ job }) => nameOf(job))}
        />
      ))}
      <LeftBehind jobs={left} />
      <Bullets lines={caveatsOf(flow.affectedJobs, ownerId, crewNames)} />
      {someMoveAlone ? <Text style={texts.hint}>{t('phaseM1.moneyThisVisitOnly')}</Text> : null}
      {flow.undoWillBeOffered ? (
        <Text style={texts.hint}>{t('phaseM1.undoAfter')}</Text>
      ) : (
        <Notice tone="warning" text={t('phaseM1.everyNoUndo')} />
      )}
    </SheetContent>
  );
}
