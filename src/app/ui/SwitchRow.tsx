import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { textStyles } from './textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from './theme';

interface Props {
  title: string;
  hint?: string;
  value: boolean;
  disabled?: boolean;
  /** The change is being saved: a spinner shows. */
  busy?: boolean;
  onChange: (value: boolean) => void;
}

/** A tap anywhere on the row turns the switch. */
export function SwitchRow({ title, hint, value, disabled, busy, onChange }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="switch"
      aria-label={title}
      aria-checked={value}
      aria-busy={busy}
      disabled={disabled || busy}
      onPress={() => onChange(!value)}
      style={({ pressed }) => [styles.row, (pressed || disabled) && styles.dimmed]}
    >
      <View style={styles.texts}>
        <Text style={styles.title}>{title}</Text>
        {hint ? <Text style={styles.hint}>{hint}</Text> : null}
      </View>
      {busy ? (
        <ActivityIndicator color={styles.title.color} style={styles.spinner} />
      ) : (
        <SwitchMark isOn={value} />
      )}
    </Pressable>
  );
}

/** The switch itself, for a row that holds more than a title. */
export function SwitchMark({ isOn }: { isOn: boolean }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={[styles.track, isOn && styles.trackOn]}>
      <View style={styles.thumb} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 56,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.md,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
    dimmed: { opacity: 0.5 },
    texts: { flex: 1, gap: 2 },
    title: { ...boldText(16), color: colors.textPrimary },
    hint: textStyles(colors).hint,
    spinner: { width: 52 },
    track: {
      width: 52,
      height: 32,
      padding: 3,
      borderRadius: 16,
      alignItems: 'flex-start',
      backgroundColor: colors.textDisabled,
    },
    trackOn: { alignItems: 'flex-end', backgroundColor: colors.textPrimary },
    thumb: { width: 26, height: 26, borderRadius: 13, backgroundColor: colors.bgCard },
  });
