import { StyleSheet, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Spacing } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';

const STEPS = [0, 1, 2] as const;

interface Props {
  flow: {
    step: number;
    /** The last step that the user may jump to. */
    furthest: number;
    busy: boolean;
    tickedJobs: readonly unknown[];
    goStep: (step: (typeof STEPS)[number]) => void;
  };
  labels: readonly [TextKey, TextKey, TextKey];
}

/** The steps of a flow that begins with a choice of jobs. */
export const StepChips = ({ flow, labels }: Props) => (
  <View style={styles.place}>
    <ChipRow>
      {STEPS.map((step) => (
        <Chip
          key={step}
          fills
          label={t(labels[step])}
          selected={step === flow.step}
          disabled={flow.busy || step > flow.furthest || (step > 0 && !flow.tickedJobs.length)}
          onPress={() => flow.goStep(step)}
        />
      ))}
    </ChipRow>
  </View>
);

// The page scrolls away below the chips.
const styles = StyleSheet.create({ place: { paddingBottom: Spacing.sm } });
