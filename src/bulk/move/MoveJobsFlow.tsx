/*
 * Shows the sheet for moving a day's pending jobs, from choosing them through to the result.
 * `useMoveJobsFlow` holds the state and the actions, and each step gets them whole as `flow`. This
 * component picks what to show from that state and passes on closing and notifying.
 */
import { useState } from 'react';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { Notice } from '@/app/ui/Notice';
import { Sheet } from '@/app/ui/Sheet';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { StepChips } from '../StepChips';
import type { MoveJobsOptions } from './flow/state';
import type { MovedVisitNotice } from './types';
import { ConfirmStep } from './ui/ConfirmStep';
import { ResultStep } from './ui/ResultStep';
import { WhereStep } from './ui/WhereStep';
import { WhichStep } from './ui/WhichStep';
import { useMoveJobsFlow } from './useMoveJobsFlow';

interface Props extends Omit<MoveJobsOptions, 'seeds' | 'ownerId'> {
  jobs: MoveJobsOptions['seeds'];
  ownerId?: string | null;
  /** By member id. */
  crewNames: Readonly<Record<string, string>>;
  onClose: () => void;
  /** Called with the moved visits, to tell their clients. If missing, the sheet doesn't offer that. */
  onNotify?: (visits: MovedVisitNotice[]) => void;
}

/** Moves some or all of a day's pending jobs to other days. */
export function MoveJobsFlow({ jobs, ownerId = null, crewNames, onClose, onNotify, ...options }: Props) {
  useLanguage();
  const flow = useMoveJobsFlow({ ...options, seeds: jobs, ownerId });
  const { step, outcome } = flow;
  // Kept here, so that the list stays open from one plan to the next.
  const [showsPushed, setShowsPushed] = useState(false);

  function close(): void {
    // `closeDisabled` concerns the sheet's close button; this check also covers the sheet's other
    // calls of `onClose` and the result step, so a running move isn't closed over.
    if (!flow.busy) onClose();
  }

  // The order of the checks matters: loading hides whatever step is set, a failed load offers a
  // retry, and a result replaces the step chips, so there is no way back into a finished move.
  function body() {
    if (flow.loading) return <Loading />;
    if (flow.loadFailed) return <LoadFailed message={t('phaseM1.loadFailed')} onRetry={flow.reload} />;
    // Without an outcome, step 3 falls through to the chips with no step below them.
    if (step === 3 && outcome)
      return <ResultStep flow={flow} outcome={outcome} onClose={close} onNotify={onNotify} />;
    return (
      <>
        <StepChips flow={flow} labels={['phaseM1.which', 'phaseM1.where', 'phaseM1.move']} />
        {flow.offlineList ? <Notice tone="warning" text={t('phaseM1.offlineList')} /> : null}
        {step === 0 ? <WhichStep flow={flow} scopeLabel={options.scopeLabel} /> : null}
        {step === 1 ? <WhereStep flow={flow} /> : null}
        {step === 2 && flow.choice ? (
          <ConfirmStep
            flow={flow}
            ownerId={ownerId}
            crewNames={crewNames}
            showsPushed={showsPushed}
            onShowPushed={setShowsPushed}
          />
        ) : null}
      </>
    );
  }

  return (
    <Sheet
      visible={options.visible}
      title={t('phaseM1.title')}
      closeButton
      closeDisabled={flow.busy}
      scrollsItself
      onClose={close}
    >
      {body()}
    </Sheet>
  );
}
