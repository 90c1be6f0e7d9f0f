/*
 * Shows how the assignment went and offers to undo it. The flow holds both the outcome and the
 * undo result, and once there is an undo result it replaces the outcome on screen. The two views
 * report the jobs left as they were through the same list.
 */
import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Notice } from '@/app/ui/Notice';
import { SheetContent } from '@/app/ui/SheetContent';
import { useTextStyles } from '@/app/ui/textStyles';
import { t, tPlural } from '@/i18n/messages';
import { LeftBehind } from '../../move/ui/LeftBehind';
import type { AssignOutcome, AssignUndoResult } from '../types';
import type { AssignJobsFlowState } from '../useAssignJobsFlow';

/**
 * While an undo is running, Done is disabled and the undo button shows as busy, so the sheet can't
 * be closed with Done halfway through.
 */
export function ResultStep({ flow, onClose }: { flow: AssignJobsFlowState; onClose: () => void }) {
  const texts = useTextStyles();
  const { outcome, undoResult } = flow;

  async function undo(): Promise<void> {
    // The sheet closes only if the undo returns a truthy value. Otherwise it stays open, so that
    // an error or the list of jobs left behind can be read.
    if (await flow.undo()) onClose();
  }
  return (
    <SheetContent
      footer={
        <>
          <InlineError message={flow.undoError} />
          <Button label={t('common.done')} disabled={flow.undoing} onPress={onClose} />
        </>
      }
    >
      <Text role="heading" style={texts.heading}>
        {t('phase6.result')}
      </Text>
      {undoResult ? <Undone {...undoResult} /> : null}
      {outcome && !undoResult ? <Changed {...outcome} pushCount={flow.pushCount} /> : null}
      {flow.canUndo ? (
        <Button variant="warning" label={t('common.undo')} busy={flow.undoing} onPress={undo} />
      ) : null}
    </SheetContent>
  );
}

/**
 * The notices are independent, so several can show at once: a run that stopped early can have
 * changed some jobs and left others uncertain. Uncertain jobs have their own count and aren't part
 * of `changed`.
 */
function Changed({ changed, left, unknown, stopped, pushCount }: AssignOutcome & { pushCount: number }) {
  const texts = useTextStyles();
  // The line about the crew picking up the change appears only if at least one job changed, and
  // the one about notices only if `pushCount` isn't 0.
  return (
    <>
      {changed.length ? (
        <Notice tone="success" text={tPlural('assignJobs.changedResult', changed.length)} />
      ) : (
        <Notice tone="warning" text={t('assignJobs.nothingChanged')} />
      )}
      {pushCount ? <Text style={texts.body}>{tPlural('assignJobs.notifiedResult', pushCount)}</Text> : null}
      {changed.length ? <Text style={texts.quiet}>{t('assignJobs.crewPickUp')}</Text> : null}
      {unknown ? <Notice tone="danger" text={tPlural('assignJobs.unknownResult', unknown)} /> : null}
      {stopped ? <Notice tone="danger" text={t('assignJobs.stopped')} /> : null}
      <LeftBehind titleKey="assignJobs.skippedTitle" jobs={left} />
    </>
  );
}

/**
 * The count is shown even at 0, in which case the list below says which jobs weren't restored and
 * why.
 */
function Undone({ restored, left }: AssignUndoResult) {
  const texts = useTextStyles();
  return (
    <>
      <Notice tone="success" text={tPlural('assignJobs.undone', restored.length)} />
      {restored.length ? <Text style={texts.quiet}>{t('assignJobs.crewPickUp')}</Text> : null}
      <LeftBehind titleKey="assignJobs.skippedTitle" jobs={left} />
    </>
  );
}
