import { Pressable, StyleSheet, Text } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  text: string;
  icon: IconName;
  /** The text is a placeholder. */
  isEmpty?: boolean;
  isWrong?: boolean;
  onPress: () => void;
}

/** Looks like a field, but its value is chosen elsewhere. */
export function FieldButton({ text, icon, isEmpty, isWrong, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.frame, isWrong && styles.wrong, pressed && styles.dimmed]}
    >
      <Icon name={icon} size={20} color={styles.muted.color} />
      <Text numberOfLines={2} style={[styles.text, isEmpty && styles.muted]}>
        {text}
      </Text>
      <Icon name="chevron-forward" size={18} color={styles.muted.color} />
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    frame: {
      minHeight: 52,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: 12,
      paddingVertical: Spacing.sm,
      borderWidth: 1,
      borderColor: colors.borderStrong,
      borderRadius: Radius.md,
    },
    text: { flex: 1, fontSize: 16, lineHeight: 22, color: colors.textPrimary },
    muted: { color: colors.textSecondary },
    wrong: { borderColor: colors.danger, backgroundColor: colors.dangerBg },
    dimmed: { opacity: 0.5 },
  });
