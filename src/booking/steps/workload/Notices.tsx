import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

// The lines in which a step tells how its days stand.

export function Waiting({ text }: { text: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View role="status" style={[styles.line, styles.waiting]}>
      <ActivityIndicator color={styles.quietText.color} />
      <Text style={styles.quietText}>{text}</Text>
    </View>
  );
}

export function Warning({ text }: { text: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View role="alert" style={[styles.line, styles.warning]}>
      <WarningWords icon="alert-circle" text={text} />
    </View>
  );
}

export function TapToRetry({ text, onPress }: { text: string; onPress?: () => void }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      aria-label={text}
      onPress={() => onPress?.()}
      style={({ pressed }) => [styles.line, styles.warning, pressed && styles.pressed]}
    >
      <WarningWords icon="warning" text={text} />
      <Icon name="refresh" size={20} color={styles.warningText.color} />
    </Pressable>
  );
}

function WarningWords({ icon, text }: { icon: IconName; text: string }) {
  const { warningText } = useThemedStyles(makeStyles);
  return (
    <>
      <Icon name={icon} size={20} color={warningText.color} />
      <Text style={warningText}>{text}</Text>
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    line: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm, padding: 12 },
    waiting: { justifyContent: 'center' },
    warning: { borderRadius: Radius.md, backgroundColor: colors.warningBg },
    pressed: { opacity: 0.5 },
    quietText: { flexShrink: 1, fontSize: 15, lineHeight: 20, color: colors.textSecondary },
    warningText: { flex: 1, fontSize: 15, lineHeight: 20, color: colors.warningText },
  });
