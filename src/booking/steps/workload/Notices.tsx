import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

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
      <Icon name="alert-circle" size={20} color={styles.warningText.color} />
      <Text style={styles.warningText}>{text}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    line: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm, padding: 12 },
    waiting: { justifyContent: 'center' },
    warning: { borderRadius: Radius.md, backgroundColor: colors.warningBg },
    quietText: { flexShrink: 1, fontSize: 15, lineHeight: 20, color: colors.textSecondary },
    warningText: { flex: 1, fontSize: 15, lineHeight: 20, color: colors.warningText },
  });
