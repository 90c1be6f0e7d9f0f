import { useContext, useState, useSyncExternalStore } from 'react';
import { Platform, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { CloseButton } from '@/app/ui/CloseButton';
import { InlineError } from '@/app/ui/InlineError';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { handleConfirm, handleUndo } from './flow';
import { createImportStore } from './store';
import { InputPhase } from './ui/InputPhase';
import { ConfirmedPhase, ProcessingPhase } from './ui/outcomes';
import { PreviewPhase } from './ui/PreviewPhase';

interface Props {
  visible: boolean;
  onClose: () => void;
  /** The business's clients have changed, or may have. */
  onImported: () => void;
}

const TITLE_KEYS = {
  input: 'clients.importModalTitle',
  processing: 'clients.importModalTitle',
  preview: 'clients.importCheckTitle',
  confirmed: 'clients.importDoneTitle',
} as const;

/** Many clients at once from photos, files and pasted text: collect, review, confirm, and undo if need be. */
export function ImportClientsModal({ visible, ...props }: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const insets = useContext(SafeAreaInsetsContext);
  const [store] = useState(createImportStore);
  const state = useSyncExternalStore(store.subscribe, store.get);
  const { phase, result, isConfirming } = state;
  const title = t(TITLE_KEYS[phase]);
  // A page sheet of iOS begins below the status bar; elsewhere it fills the screen.
  const paddingTop = Platform.OS === 'ios' ? 0 : insets?.top;

  const onImported = useStableCallback(props.onImported);
  const close = useStableCallback(() => {
    if (store.get().isConfirming) return;
    store.reset();
    props.onClose();
  });

  return (
    <ModalLayer
      visible={visible}
      animationType="slide"
      presentationStyle="pageSheet"
      allowSwipeDismissal={!isConfirming}
      aria-label={title}
      onRequestClose={close}
    >
      <View style={[styles.sheet, { paddingTop }]}>
        <View style={styles.header}>
          <Text role="heading" style={styles.title}>
            {title}
          </Text>
          <CloseButton label={t('common.close')} disabled={isConfirming} onPress={close} />
        </View>
        <InlineError variant="banner" message={state.message} />
        {phase === 'input' ? <InputPhase store={store} state={state} /> : null}
        {phase === 'processing' ? <ProcessingPhase state={state} /> : null}
        {phase === 'preview' ? (
          <PreviewPhase store={store} state={state} onConfirm={() => handleConfirm(store, onImported)} />
        ) : null}
        {phase === 'confirmed' && result ? (
          <ConfirmedPhase
            result={result}
            isUndoing={state.isUndoing}
            onDone={close}
            onUndo={() => handleUndo(store, onImported, close)}
          />
        ) : null}
      </View>
    </ModalLayer>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    sheet: { flex: 1, backgroundColor: colors.bgCard },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      paddingVertical: Spacing.sm,
      paddingLeft: Spacing.md,
      paddingRight: Spacing.xs,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
    },
    title: { flex: 1, ...boldText(20), color: colors.textPrimary },
  });
