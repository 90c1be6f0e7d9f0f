import { Pressable, StyleSheet, Text } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  icon: IconName;
  label: string;
  onPress: () => void;
}

export function TabBtn({ icon, label, isActive, onPress }: Props & { isActive: boolean }) {
  const styles = useThemedStyles(makeStyles);
  const { color } = isActive ? styles.activeLabel : styles.label;
  return (
    <Pressable
      role="tab"
      aria-selected={isActive}
      onPress={onPress}
      style={[styles.tab, isActive && styles.active]}
    >
      <Icon name={icon} size={18} color={color} />
      <Text style={[styles.label, { color }]}>{label}</Text>
    </Pressable>
  );
}

export function PickButton({ icon, label, disabled, onPress }: Props & { disabled: boolean }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.pick, (pressed || disabled) && styles.dimmed]}
    >
      <Icon name={icon} size={32} color={styles.label.color} />
      <Text style={styles.label}>{label}</Text>
    </Pressable>
  );
}

const centred = { alignItems: 'center', justifyContent: 'center', borderRadius: Radius.md } as const;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // The longest label gets the most room.
    tab: {
      ...centred,
      flexGrow: 1,
      minHeight: 48,
      flexDirection: 'row',
      gap: 6,
      backgroundColor: colors.bgSecondary,
    },
    active: { backgroundColor: colors.textPrimary },
    label: { ...boldText(16), textAlign: 'center', color: colors.textPrimary },
    activeLabel: { color: colors.bgCard },
    pick: {
      ...centred,
      flex: 1,
      minHeight: 138,
      gap: Spacing.sm,
      padding: Spacing.md,
      borderWidth: 1,
      borderStyle: 'dashed',
      borderColor: colors.textMuted,
      backgroundColor: colors.bgCanvas,
    },
    dimmed: { opacity: 0.5 },
  });
