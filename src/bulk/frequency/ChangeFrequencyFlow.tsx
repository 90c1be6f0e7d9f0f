import { useState } from 'react';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { PageSheet } from '@/app/ui/PageSheet';
import { t } from '@/i18n/messages';
import { toggled } from './flow/selection';
import { CheckView } from './ui/CheckView';
import { FrequencyView } from './ui/FrequencyView';
import type { Folds } from './ui/parts';
import { ProgressView } from './ui/ProgressView';
import { StepChips } from './ui/StepChips';
import { WhichView } from './ui/WhichView';
import {
  useChangeFrequencyFlow,
  type ChangeFrequencyFlowState,
  type ChangeFrequencyOptions,
} from './useChangeFrequencyFlow';

/** Gives many repeating jobs a new frequency: pick them, choose it, check the plan, follow the change. */
export function ChangeFrequencyFlow(props: ChangeFrequencyOptions) {
  const flow = useChangeFrequencyFlow(props);
  const [unfolded, setUnfolded] = useState<ReadonlySet<string>>(new Set());
  const folds: Folds = {
    isOpen: (fold) => unfolded.has(fold),
    toggle: (fold) => setUnfolded(toggled(unfolded, fold)),
  };
  return (
    <PageSheet reachesEdge visible={props.visible} title={t('changeFrequency.title')} onClose={flow.close}>
      <StepChips flow={flow} />
      <Body flow={flow} folds={folds} />
    </PageSheet>
  );
}

function Body({ flow, folds }: { flow: ChangeFrequencyFlowState; folds: Folds }) {
  const { step, loadError, book, plan, change } = flow;
  if (flow.loading) return <Loading />;
  if (loadError) {
    const message = t(loadError === 'offline' ? 'changeFrequency.offline' : 'changeFrequency.loadFailed');
    return <LoadFailed message={message} onRetry={flow.reload} />;
  }
  if (step === 'which' && book) return <WhichView flow={flow} book={book} />;
  if (step === 'frequency') return <FrequencyView flow={flow} folds={folds} />;
  if (step === 'check' && plan) return <CheckView flow={flow} plan={plan} folds={folds} />;
  if (step === 'progress' && change) return <ProgressView flow={flow} change={change} />;
  return null;
}
