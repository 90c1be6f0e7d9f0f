import { Chip, ChipRow } from '@/app/ui/Chip';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { Sheet } from '@/app/ui/Sheet';
import { isOperator } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import type { Seed } from './assignDay';
import type { Worker } from './types';
import { ResultStep } from './ui/ResultStep';
import { ReviewStep } from './ui/ReviewStep';
import { WhichStep } from './ui/WhichStep';
import { WhoStep } from './ui/WhoStep';
import { type AssignJobsFlowState, useAssignJobsFlow } from './useAssignJobsFlow';

interface Props {
  visible: boolean;
  date: string;
  /** The day's pending jobs, of every worker. */
  jobs: readonly Seed[];
  fromWorker?: Worker;
  /** The business's id. */
  ownerId: string;
  names: ReadonlyMap<string, string>;
  crewIds: Iterable<string>;
  onSuccess: () => void;
  onClose: () => void;
}

/** Changes who works on many of a day's jobs at once. */
export function AssignJobsFlow({ visible, jobs, names, crewIds, onClose, ...props }: Props) {
  useLanguage();
  const isCrew = isOperator();
  const flow = useAssignJobsFlow({
    ...props,
    visible: visible && !isCrew,
    seeds: jobs,
    fallbackNames: names,
    fallbackCrewIds: crewIds,
  });
  if (isCrew) return null;
  const isBusy = flow.busy || flow.undoing;

  function body() {
    if (flow.loading) return <Loading />;
    if (flow.loadFailed) return <LoadFailed message={t('assignJobs.loadFailed')} onRetry={flow.reload} />;
    if (flow.step === 3) return <ResultStep flow={flow} onClose={onClose} />;
    return (
      <>
        <StepChips flow={flow} />
        {flow.step === 0 ? <WhichStep flow={flow} date={props.date} fromWorker={props.fromWorker} /> : null}
        {flow.step === 1 ? <WhoStep flow={flow} fromWorker={props.fromWorker} /> : null}
        {flow.step === 2 && flow.readyToAssign ? <ReviewStep flow={flow} /> : null}
      </>
    );
  }
  return (
    <Sheet
      visible={visible}
      title={t('assignJobs.title')}
      closeButton
      closeDisabled={isBusy}
      scrollsItself
      onClose={() => isBusy || onClose()}
    >
      {body()}
    </Sheet>
  );
}

const STEPS = [
  [0, 'assignJobs.which'],
  [1, 'assignJobs.who'],
  [2, 'assignJobs.assign'],
] as const;

const StepChips = ({ flow }: { flow: AssignJobsFlowState }) => (
  <ChipRow>
    {STEPS.map(([step, label]) => (
      <Chip
        key={step}
        fills
        label={t(label)}
        selected={step === flow.step}
        disabled={flow.busy || step > flow.furthest || (step > 0 && !flow.tickedJobs.length)}
        onPress={() => flow.goStep(step)}
      />
    ))}
  </ChipRow>
);
