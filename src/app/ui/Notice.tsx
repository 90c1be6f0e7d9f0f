import { StyleSheet, Text } from 'react-native';
import { boldText, Radius, Spacing, useTheme } from './theme';
import { type Tone, toneColors } from './tones';

interface Props {
  tone: Tone;
  title?: string;
  text: string;
}

/** A sentence on the colour of its tone. */
export function Notice({ tone, title, text }: Props) {
  return (
    <Text role="status" style={[styles.notice, toneColors(useTheme(), tone)]}>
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
    flexShrink: 0, // above a long list a browser would cut it
  },
  title: boldText(16),
});
