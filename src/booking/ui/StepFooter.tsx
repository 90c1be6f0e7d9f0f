import { useContext } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

interface Props {
  error?: string;
  /** Without it, there is no way back. */
  onBack?: () => void;
  /** Where it leads back to. */
  backLabel?: string;
  isBackDisabled?: boolean;
  /** Else it says that it leads on. */
  nextLabel?: string;
  /** Keeps the arrow beside a label of its own. */
  leadsOn?: boolean;
  /** Something is missing. It can be pressed all the same, and then says what. */
  isIncomplete?: boolean;
  /** Something is missing, and the step itself shows what. */
  isDisabled?: boolean;
  /** What was asked for is under way. */
  isBusy?: boolean;
  onNext: () => void;
}

/** Ends a step at the bottom of the screen. */
export function StepFooter(props: Props) {
  const { error, onBack, isBackDisabled, nextLabel, isIncomplete, isDisabled, isBusy, onNext } = props;
  const colors = useTheme();
  const bottomInset = useContext(SafeAreaInsetsContext)?.bottom ?? 0;
  return (
    <View style={{ borderTopWidth: 1, borderTopColor: colors.border, backgroundColor: colors.bgCard }}>
      <InlineError variant="banner" message={error} />
      <View style={[styles.buttons, { paddingBottom: Math.max(bottomInset, Spacing.md) }]}>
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
          disabled={isDisabled}
          busy={isBusy}
          onPress={onNext}
          style={[styles.next, isIncomplete && styles.incomplete]}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', gap: Spacing.sm, padding: Spacing.md },
  back: { flex: 1 },
  next: { flex: 2 },
  incomplete: { opacity: 0.5 },
});
