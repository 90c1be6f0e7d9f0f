import { type ReactNode, useContext } from 'react';
import { Platform, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { CloseButton } from './CloseButton';
import { textStyles } from './textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from './theme';

interface Props {
  visible: boolean;
  title: string;
  subtitle?: string | null;
  onClose: () => void;
  /** It can't be closed for now. */
  isLocked?: boolean;
  /** Scrolls by itself. */
  children: ReactNode;
}

/** Slides up over the whole screen; on iOS the screen behind shows at the top. */
export function PageSheet({ visible, title, subtitle, onClose, isLocked, children }: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const insets = useContext(SafeAreaInsetsContext);
  const paddingTop = Platform.OS === 'ios' ? 0 : insets?.top;
  const paddingBottom = (insets?.bottom ?? 0) + Spacing.sm;
  return (
    <ModalLayer
      allowSwipeDismissal={!isLocked}
      visible={visible}
      animationType="slide"
      presentationStyle="pageSheet"
      aria-label={title}
      onRequestClose={isLocked ? undefined : onClose}
    >
      <View style={[styles.page, { paddingTop, paddingBottom }]}>
        <View style={styles.header}>
          {isLocked ? (
            <View style={styles.balance} />
          ) : (
            <CloseButton label={t('common.close')} onPress={onClose} />
          )}
          <View style={styles.titles}>
            <Text role="heading" style={styles.title}>
              {title}
            </Text>
            {subtitle ? (
              <Text numberOfLines={1} style={styles.subtitle}>
                {subtitle}
              </Text>
            ) : null}
          </View>
          <View style={styles.balance} />
        </View>
        {children}
      </View>
    </ModalLayer>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { flex: 1, backgroundColor: colors.bgCard },
    header: { minHeight: 56, flexDirection: 'row', alignItems: 'center', paddingHorizontal: Spacing.xs },
    titles: { flex: 1, alignItems: 'center' },
    title: textStyles(colors).title,
    subtitle: textStyles(colors).hint,
    // As wide as the button, so that the title stands in the middle.
    balance: { width: 48 },
  });
