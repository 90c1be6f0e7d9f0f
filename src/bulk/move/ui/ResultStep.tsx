import { type ComponentProps, useEffect, useEffectEvent } from 'react';
import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Notice } from '@/app/ui/Notice';
import { SheetContent } from '@/app/ui/SheetContent';
import { useTextStyles } from '@/app/ui/textStyles';
import { isOperator } from '@/core/identity';
import { t, tPlural } from '@/i18n/messages';
import type { MovedVisitNotice } from '../types';
import type { MoveJobsFlowState } from '../useMoveJobsFlow';
import { LeftBehind } from './LeftBehind';

type Outcome = NonNullable<MoveJobsFlowState['outcome']>;

interface Props {
  flow: MoveJobsFlowState;
  outcome: Outcome;
  onClose: () => void;
  onNotify?: (visits: MovedVisitNotice[]) => void;
}

export function ResultStep(props: Props) {
  const {
    flow: { undoResult },
    onClose,
  } = props;
  const texts = useTextStyles();
  // The sheet closes once the undo has put back every visit. An effect does this: after `await undo()`, the sheet may
  // already be open for another move.
  const isAllBack = !!undoResult && !undoResult.left.length;
  const close = useEffectEvent(onClose);
  useEffect(() => {
    if (isAllBack) close();
  }, [isAllBack]);

  return (
    <SheetContent footer={<Button label={t('common.done')} onPress={onClose} />}>
      <Text role="heading" style={texts.heading}>
        {t('phase6.result')}
      </Text>
      {undoResult ? (
        <>
          <Notice
            tone={undoResult.restored.length ? 'success' : 'warning'}
            text={tPlural('phaseM1.undone', undoResult.restored.length)}
          />
          <LeftBehind jobs={undoResult.left} />
        </>
      ) : (
        <Moved {...props} />
      )}
    </SheetContent>
  );
}

function Moved({ flow, outcome, onClose, onNotify }: Props) {
  const texts = useTextStyles();
  const { handoff } = flow;
  const hasMoved = outcome.moved.length > 0;
  return (
    <>
      {noticesOf(outcome).map((notice) => (
        <Notice key={notice.text} {...notice} />
      ))}
      <LeftBehind jobs={outcome.left} />
      {onNotify && handoff.length && !isOperator() ? (
        <Button
          variant="info"
          label={tPlural('phaseM1.tellClients', handoff.length)}
          disabled={flow.undoing}
          onPress={() => {
            onClose();
            onNotify(handoff);
          }}
        />
      ) : null}
      {flow.canUndo ? (
        <Button variant="warning" label={t('common.undo')} busy={flow.undoing} onPress={flow.undo} />
      ) : null}
      {hasMoved && !flow.canUndo ? <Text style={texts.hint}>{t('phaseM1.noUndo')}</Text> : null}
      <InlineError message={flow.undoError} />
      {hasMoved ? <Text style={texts.hint}>{t('rain.routeHint')}</Text> : null}
    </>
  );
}

function noticesOf(outcome: Outcome) {
  const { moved, days, seriesDone, seriesQueued, seriesRefused, seriesSkipped, unknown } = outcome;
  const notices: ComponentProps<typeof Notice>[] = [];
  const add = (tone: (typeof notices)[number]['tone'], ...sentences: string[]) =>
    notices.push({ tone, text: sentences.join(' ') });

  if (moved.length)
    add('success', tPlural('phaseM1.movedResult', moved.length), tPlural('phaseM1.daysResult', days));
  else if (!unknown) add('warning', t('phaseM1.nothingMoved'));
  if (seriesDone) add('primary', tPlural('calendar.seriesRepeatUpdated', seriesDone));
  if (seriesQueued) add('warning', t('calendar.seriesQueuedRebuild', { count: seriesQueued }));
  if (seriesRefused)
    add(
      'warning',
      t('calendar.seriesRefusedUpdate', { count: seriesRefused }),
      t('phaseM1.seriesRefusedHint'),
    );
  if (seriesSkipped) add('warning', tPlural('phaseM1.seriesSkipped', seriesSkipped));
  if (unknown) add('danger', tPlural('phaseM1.unknownResult', unknown));
  return notices;
}
