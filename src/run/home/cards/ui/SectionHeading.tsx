import { StyleSheet, Text } from 'react-native';
import { boldText, Spacing, useTheme } from '@/app/ui/theme';

export function SectionHeading({ title }: { title: string }) {
  const { textSecondary } = useTheme();
  return (
    <Text role="heading" style={[styles.heading, { color: textSecondary }]}>
      {title.toUpperCase()}
    </Text>
  );
}

const styles = StyleSheet.create({
  heading: {
    ...boldText(14),
    paddingHorizontal: Spacing.xs,
    paddingVertical: Spacing.sm,
    letterSpacing: 0.6,
  },
});
