/*
 * Shows the plan before anything is written, and lets the user confirm it. The headline, button
 * and remarks are all read from `flow.plan`, so they describe the same set of changes. If the plan
 * changes nothing, a warning takes the place of the job names, the notes are hidden and the button
 * is disabled, while skipped jobs are still listed with their reasons.
 */
import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Notice } from '@/app/ui/Notice';
import { SheetContent } from '@/app/ui/SheetContent';
import { useTextStyles } from '@/app/ui/textStyles';
import { t, tPlural } from '@/i18n/messages';
import { shortList, namesLine } from '../../move/summaries';
import { Bullets } from '../../move/ui/Bullets';
import { LeftBehind } from '../../move/ui/LeftBehind';
import type { AssignJobsFlowState } from '../useAssignJobsFlow';

/**
 * Each entry is the headline key, then the button key. "unassign" isn't an action of its own, but
 * the case of "give" with nobody as the receiver.
 */
const WORDS = {
  unassign: ['assignJobs.headlineUnassign', 'assignJobs.buttonUnassign'],
  give: ['assignJobs.headlineGive', 'assignJobs.buttonGive'],
  addHelper: ['assignJobs.headlineAddHelper', 'assignJobs.buttonAddHelper'],
  removeHelper: ['assignJobs.headlineRemoveHelper', 'assignJobs.buttonRemoveHelper'],
  takeOff: ['assignJobs.headlineTakeOff', 'assignJobs.buttonTakeOff'],
} as const;

/**
 * Plan counters that get a plain line when they aren't 0, in this order. Dropped helpers are
 * absent because they get a warning of their own. The exact key types let `plan[counter]` be read
 * as a number.
 */
const COUNTED = [
  ['already', 'assignJobs.already'],
  ['helperPromoted', 'assignJobs.helperPromoted'],
  ['helperKept', 'assignJobs.helperKept'],
] as const;

export function ReviewStep({ flow }: { flow: AssignJobsFlowState }) {
  const texts = useTextStyles();
  const { plan, person } = flow;
  const count = plan.changes.length;
  // Giving to a person whose id is null becomes "unassign", which changes the wording and turns
  // the button into a warning. The other actions pass through unchanged.
  const kind = flow.action === 'give' && !person?.id ? 'unassign' : flow.action;
  const [headline, button] = WORDS[kind];
  // The name may be empty, since removing helpers needs no person.
  const name = person?.name ?? '';
  return (
    <SheetContent
      footer={
        <>
          <InlineError message={flow.error} />
          <Button
            label={tPlural(button, count)}
            variant={kind === 'unassign' || kind === 'takeOff' ? 'warning' : 'main'}
            disabled={!count}
            busy={flow.busy}
            onPress={flow.confirm}
          />
        </>
      }
    >
      <Text role="heading" style={texts.heading}>
        {tPlural(headline, count, { name })}
      </Text>
      {count ? (
        <Text style={texts.quiet}>{namesLine(plan.changes.map(({ job }) => job))}</Text>
      ) : (
        <Notice tone="warning" text={t('assignJobs.nothingToChange')} />
      )}
      {COUNTED.filter(([counter]) => plan[counter]).map(([counter, key]) => (
        <Text key={key} style={texts.body}>
          {tPlural(key, plan[counter], { name })}
        </Text>
      ))}
      {plan.helperDropped ? (
        <Notice tone="warning" text={tPlural('assignJobs.helperDropped', plan.helperDropped)} />
      ) : null}
      <LeftBehind titleKey="assignJobs.skippedTitle" jobs={plan.skipped} />
      {count ? <Bullets lines={notes(flow)} /> : null}
    </SheetContent>
  );
}

/**
 * Called only when the plan has changes. The line about undoing is unconditional, so the list has
 * at least one entry.
 */
function notes({ plan, toBeNotified, nameOf }: AssignJobsFlowState): string[] {
  // `toBeNotified` holds one entry per person, so its length in the note below counts people, not
  // jobs.
  const names = shortList(toBeNotified.map(({ personId }) => nameOf(personId)));
  return [
    ...(plan.repeatKeep ? [t('assignJobs.repeatNote')] : []),
    ...(toBeNotified.length ? [tPlural('assignJobs.notifyNote', toBeNotified.length, { names })] : []),
    t('assignJobs.undoAfter'),
  ];
}
