import { type ReactNode, useContext } from 'react';
import { Platform, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { IconButton } from '@/app/ui/IconButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';

interface Props {
  visible: boolean;
  title: string;
  onClose: () => void;
  children: ReactNode;
}

/** The page around the card processor's own views. */
export function ProcessorSheet({ visible, title, onClose, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  const insets = useContext(SafeAreaInsetsContext);
  // A page sheet of iOS begins below the status bar; elsewhere it fills the screen.
  const paddingTop = Platform.OS === 'ios' ? 0 : insets?.top;
  return (
    <ModalLayer
      allowSwipeDismissal
      visible={visible}
      animationType="slide"
      presentationStyle="pageSheet"
      aria-label={title}
      onRequestClose={() => onClose()}
    >
      <View style={[styles.page, { paddingTop, paddingBottom: insets?.bottom }]}>
        <View style={styles.header}>
          <Text role="heading" style={styles.title}>
            {title}
          </Text>
          <IconButton icon="close" size={24} label={t('common.close')} onPress={onClose} />
        </View>
        {children}
      </View>
    </ModalLayer>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { flex: 1, backgroundColor: colors.bgCard },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      padding: Spacing.xs,
      paddingLeft: Spacing.md,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
    },
    title: { ...textStyles(colors).heading, flex: 1 },
  });
