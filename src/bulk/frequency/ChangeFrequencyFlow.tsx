import { useContext, useState } from 'react';
import { Platform, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { CloseButton } from '@/app/ui/CloseButton';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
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
  useLanguage();
  const flow = useChangeFrequencyFlow(props);
  const styles = useThemedStyles(makeStyles);
  const insets = useContext(SafeAreaInsetsContext);
  const [unfolded, setUnfolded] = useState<ReadonlySet<string>>(new Set());
  const folds: Folds = {
    isOpen: (fold) => unfolded.has(fold),
    toggle: (fold) => setUnfolded(toggled(unfolded, fold)),
  };
  // A page sheet of iOS begins below the status bar; elsewhere it fills the screen.
  const paddingTop = Platform.OS === 'ios' ? 0 : insets?.top;

  return (
    <ModalLayer
      visible={props.visible}
      animationType="slide"
      presentationStyle="pageSheet"
      allowSwipeDismissal
      aria-label={t('changeFrequency.title')}
      onRequestClose={flow.close}
    >
      <KeyboardSafeView style={[styles.sheet, { paddingTop, paddingBottom: insets?.bottom }]}>
        <View style={styles.header}>
          <Text role="heading" style={styles.title}>
            {t('changeFrequency.title')}
          </Text>
          <CloseButton label={t('common.close')} onPress={flow.close} />
        </View>
        <StepChips flow={flow} />
        <Body flow={flow} folds={folds} />
      </KeyboardSafeView>
    </ModalLayer>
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

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    sheet: { backgroundColor: colors.bgCard },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      paddingVertical: Spacing.sm,
      paddingLeft: Spacing.md,
      paddingRight: Spacing.xs,
    },
    title: { ...textStyles(colors).heading, flex: 1 },
  });
