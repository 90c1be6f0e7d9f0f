import type { ReactNode } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from './Icon';
import { textStyles } from './textStyles';
import { Radius, type ThemePalette, useTheme, useThemedStyles } from './theme';
import { t } from '@/i18n/messages';

interface Props {
  icon?: IconName;
  /** By default the title's colour. */
  iconColor?: string;
  title: string;
  value?: string;
  /** Without `onPress`, the row only shows information. */
  onPress?: () => void;
  chevron?: boolean;
  destructive?: boolean;
  disabled?: boolean;
  /** The action is running: a spinner shows. */
  busy?: boolean;
  /** In place of the chevron. */
  right?: ReactNode;
  testID?: string;
  accessibilityLabel?: string;
}

/** One setting in a `SettingsGroup`. */
export function SettingRow(props: Props) {
  const { icon, title, value, onPress, chevron = true, destructive, disabled, busy, testID } = props;
  const { iconColor, right = chevron && onPress ? <Chevron /> : null } = props;
  const { accessibilityLabel = value ? `${title}. ${value}` : title } = props;
  const colors = useTheme();
  const styles = useThemedStyles(rowStyles);
  const usual = onPress ? colors.textPrimary : colors.textSecondary;
  const color = destructive ? colors.danger : usual;
  return (
    <Pressable
      role="button"
      aria-label={accessibilityLabel}
      aria-busy={busy}
      disabled={disabled || busy || !onPress}
      onPress={onPress}
      testID={testID}
      style={({ pressed }) => [styles.row, pressed && styles.pressed, disabled && styles.disabled]}
    >
      {icon ? (
        <View style={styles.icon}>
          <Icon name={icon} size={20} color={iconColor ?? color} />
        </View>
      ) : null}
      <View style={styles.words}>
        <Text style={[styles.title, { color }]}>{title}</Text>
        {value ? <Text style={styles.value}>{value}</Text> : null}
      </View>
      {busy ? <ActivityIndicator aria-label={t('common.loading')} color={color} /> : right}
    </Pressable>
  );
}

const Chevron = () => <Icon name="chevron-forward" size={18} color={useTheme().borderStrong} />;

/** Shared with rows that bring their own behaviour. */
export const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 56,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: 14,
      paddingVertical: 10,
      backgroundColor: colors.bgCard,
    },
    pressed: { opacity: 0.6 },
    disabled: { opacity: 0.45 },
    icon: { width: 24, alignItems: 'center' },
    words: { flex: 1, minWidth: 0 },
    title: textStyles(colors).label,
    value: textStyles(colors).hint,
    /** Between two rows. */
    hairline: { height: StyleSheet.hairlineWidth, marginLeft: 14, backgroundColor: colors.border },
    /** Added to `row` if the row stands alone. */
    cardRow: { borderWidth: 1, borderColor: colors.border, borderRadius: Radius.md },
  });
