import { useEffect, type ReactNode } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from './Icon';
import { Sheet } from './Sheet';
import { OpeningGuard, useNotifyChoicesClosed } from './TapGuard';
import { boldText, Radius, Spacing, useTheme, useThemedStyles, type ThemePalette } from './theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { leaveField } from '@/platform/keyboard';

export interface ActionSheetItem {
  label: string;
  icon?: IconName;
  color?: string;
  /** By default, the label's colour. */
  iconColor?: string;
  disabled?: boolean;
  /** The action is running: a spinner shows, and the item can't be chosen. */
  busy?: boolean;
  /** Must hide the sheet before it does its work. */
  onPress: () => void;
}

interface Props {
  visible: boolean;
  title?: string;
  /** Explains the title. */
  message?: string;
  items: ActionSheetItem[];
  /** For a long list, so that it fits on a phone. */
  dense?: boolean;
  onClose: () => void;
  /** Between the title and the choices. */
  children?: ReactNode;
  footer?: ReactNode;
}

export function ActionSheet({ visible, title, message, items, dense, onClose, children, footer }: Props) {
  useLanguage();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  useNotifyChoicesClosed(visible);
  // A phone's keyboard would stay open, over the choices.
  useEffect(() => {
    if (visible) void leaveField();
  }, [visible]);
  return (
    <Sheet visible={visible} title={title} message={message} animationType="none" onClose={onClose}>
      {children}
      <View style={!dense && styles.rows}>
        {items.map(
          (
            { label, icon, color = colors.textPrimary, iconColor = color, disabled, busy, onPress },
            place,
          ) => (
            <Pressable
              key={`${label} ${place}`}
              role="button"
              aria-label={label}
              disabled={disabled || busy}
              onPress={onPress}
              style={({ pressed }) => [
                styles.row,
                dense && styles.dense,
                disabled || busy ? styles.disabled : pressed && styles.pressed,
              ]}
            >
              {busy ? <ActivityIndicator color={iconColor} /> : null}
              {icon && !busy ? <Icon name={icon} size={22} color={iconColor} /> : null}
              <Text style={[styles.label, { color }]}>{label}</Text>
            </Pressable>
          ),
        )}
        {footer}
        <Pressable role="button" onPress={onClose} style={styles.cancel}>
          <Text style={styles.label}>{t('common.cancel')}</Text>
        </Pressable>
        <OpeningGuard />
      </View>
    </Sheet>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    rows: { gap: Spacing.sm },
    row: {
      minHeight: 52,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    dense: { minHeight: 48, paddingHorizontal: Spacing.xs, backgroundColor: colors.bgCard },
    pressed: { opacity: 0.7 },
    disabled: { opacity: 0.4 },
    label: { flexShrink: 1, ...boldText(17), color: colors.textPrimary },
    cancel: { minHeight: 52, alignItems: 'center', justifyContent: 'center' },
  });
