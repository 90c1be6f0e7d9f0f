import type { ReactNode } from 'react';
import { Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { popupStyles } from './popupStyles';
import { Spacing, type ThemePalette, useThemedStyles } from './theme';

interface Props {
  visible: boolean;
  /** What a screen reader calls it */
  label: string;
  onClose: () => void;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** A card in the middle of the screen. A tap beside it closes it. */
export function PopupCard({ visible, label, onClose, style, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <ModalLayer
      transparent
      visible={visible}
      animationType="fade"
      aria-label={label}
      onRequestClose={onClose}
    >
      <View style={styles.backdrop}>
        <Pressable
          role="button"
          aria-label={t('common.close')}
          onPress={onClose}
          style={StyleSheet.absoluteFill}
        />
        <View style={[styles.card, style]}>{children}</View>
      </View>
    </ModalLayer>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    backdrop: popupStyles(colors).backdrop,
    card: { ...popupStyles(colors).card, gap: Spacing.sm, padding: Spacing.md },
  });
