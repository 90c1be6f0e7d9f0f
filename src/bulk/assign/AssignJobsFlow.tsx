import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { Sheet } from '@/app/ui/Sheet';
import { isOperator } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { StepChips } from '../StepChips';
import type { KnownJobWindow } from './assignDay';
import type { Worker } from './types';
import { ResultStep } from './ui/ResultStep';
import { ReviewStep } from './ui/ReviewStep';
import { WhichStep } from './ui/WhichStep';
import { WhoStep } from './ui/WhoStep';
import { useAssignJobsFlow } from './useAssignJobsFlow';

interface Props {
  visible: boolean;
  date: string;
  /** The day's pending jobs, of every worker. */
  jobs: readonly KnownJobWindow[];
  isReading?: boolean;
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
        <StepChips flow={flow} labels={['assignJobs.which', 'assignJobs.who', 'assignJobs.assign']} />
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
