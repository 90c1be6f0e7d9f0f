import { StyleSheet } from 'react-native';
import { Button } from './Button';
import { Spacing } from './theme';
import { t } from '@/i18n/messages';
import { FooterBar } from './FooterBar';

interface Props {
  error?: string;
  /** Without it, there is no button to go back. */
  onBack?: () => void;
  /** "Back" by default. */
  backLabel?: string;
  isBackDisabled?: boolean;
  /** "Next" by default. */
  nextLabel?: string;
  /** Keeps the arrow when `nextLabel` is set. */
  leadsOn?: boolean;
  /** Dimmed. A press still works, and says what is missing. */
  isIncomplete?: boolean;
  /** Something is missing, and the step itself shows what. */
  isDisabled?: boolean;
  isBusy?: boolean;
  onNext: () => void;
}

export function StepFooter(props: Props) {
  const { error, onBack, isBackDisabled, nextLabel, isIncomplete, isDisabled, isBusy, onNext } = props;
  return (
    <FooterBar error={error} style={styles.buttons}>
      {onBack ? (
        <Button
          variant="quiet"
          label={props.backLabel ?? t('common.back')}
          disabled={isBackDisabled}
          onPress={onBack}
          style={styles.back}
        />
      ) : null}
      <Button
        label={nextLabel ?? t('common.next')}
        icon={nextLabel && !props.leadsOn ? undefined : 'arrow-forward'}
        isIncomplete={isIncomplete}
        disabled={isDisabled}
        busy={isBusy}
        onPress={onNext}
        style={styles.next}
      />
    </FooterBar>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', gap: Spacing.sm },
  back: { flex: 1 },
  next: { flex: 2 },
});
