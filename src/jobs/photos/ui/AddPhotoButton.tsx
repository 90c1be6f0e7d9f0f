import { ActivityIndicator, Pressable, StyleSheet, Text } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, useTheme, useThemedStyles, type ThemePalette } from '@/app/ui/theme';

interface Props {
  icon: IconName;
  label: string;
  disabled: boolean;
  busy?: boolean;
  onPress: () => void;
}

export function AddPhotoButton({ icon, label, disabled, busy, onPress }: Props) {
  const { textPrimary } = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-busy={busy}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.button, (pressed || disabled) && styles.dimmed]}
    >
      {busy ? <ActivityIndicator color={textPrimary} /> : <Icon name={icon} size={20} color={textPrimary} />}
      <Text style={styles.label}>{label}</Text>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      flexGrow: 1,
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    dimmed: { opacity: 0.5 },
    label: { ...boldText(16), color: colors.textPrimary },
  });
