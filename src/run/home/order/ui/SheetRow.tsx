import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  label: string;
  icon: IconName;
  hint?: string;
  disabled?: boolean;
  onPress: () => void;
  testID?: string;
}

export function SheetRow({ label, icon, hint, disabled, onPress, testID }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      disabled={disabled}
      onPress={onPress}
      testID={testID}
      style={({ pressed }) => [styles.row, disabled ? styles.disabled : pressed && styles.pressed]}
    >
      <View style={styles.icon}>
        <Icon name={icon} size={22} color={styles.label.color} />
      </View>
      <View style={styles.texts}>
        <Text style={styles.label}>{label}</Text>
        {hint ? <Text style={styles.hint}>{hint}</Text> : null}
      </View>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { minHeight: 56, flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: Spacing.sm },
    disabled: { opacity: 0.45 },
    pressed: { opacity: 0.7 },
    icon: {
      width: 40,
      height: 40,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    texts: { flex: 1 },
    label: { ...boldText(17), color: colors.textPrimary },
    hint: { fontSize: 14, lineHeight: 18, color: colors.textSecondary },
  });
