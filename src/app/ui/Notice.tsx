import { StyleSheet, Text } from 'react-native';
import { boldText, Radius, Spacing, useTheme } from './theme';
import { successText, type Tone, toneColors } from './tones';

interface Props {
  tone: Tone | 'success';
  title?: string;
  text: string;
}

/** A sentence on the colour of how it went. */
export function Notice({ tone, title, text }: Props) {
  const colors = useTheme();
  const look =
    tone === 'success'
      ? { color: successText(colors), backgroundColor: colors.successBg }
      : toneColors(colors, tone);
  return (
    <Text role="status" style={[styles.notice, look]}>
      {title ? <Text style={styles.title}>{`${title}\n`}</Text> : null}
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  notice: {
    fontSize: 16,
    lineHeight: 22,
    padding: Spacing.sm + Spacing.xs,
    borderRadius: Radius.md,
    overflow: 'hidden',
  },
  title: boldText(16),
});
