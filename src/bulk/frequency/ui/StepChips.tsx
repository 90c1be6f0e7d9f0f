import { View } from 'react-native';
import { Chip } from '@/app/ui/Chip';
import { t } from '@/i18n/messages';
import type { ChangeFrequencyFlowState } from '../useChangeFrequencyFlow';
import { useSheetStyles } from './styles';

const STEPS = [
  { step: 'which', label: 'changeFrequency.stepWhich' },
  { step: 'frequency', label: 'changeFrequency.stepFrequency' },
  { step: 'check', label: 'changeFrequency.stepChange' },
] as const;

/** The chips lead back to an earlier step, never forward. */
export function StepChips({ flow }: { flow: ChangeFrequencyFlowState }) {
  const styles = useSheetStyles();
  if (flow.step === 'progress' || flow.continuing || flow.loading || flow.loadError) return null;
  const reached = STEPS.findIndex(({ step }) => step === flow.step);
  return (
    <View style={styles.steps}>
      {STEPS.map(({ step, label }, place) => (
        <Chip
          key={step}
          fills
          label={t(label)}
          selected={place === reached}
          disabled={flow.busy || place > reached}
          onPress={() => flow.setStep(step)}
        />
      ))}
    </View>
  );
}
