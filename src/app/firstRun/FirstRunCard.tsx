import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { boldText, Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  title: string;
  aside?: ReactNode;
  testID?: string;
  children: ReactNode;
}

export function FirstRunCard({ title, aside, testID, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View testID={testID} style={styles.card}>
      <View style={styles.heading}>
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
        {aside}
      </View>
      {children}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      ...Shadows.card,
      gap: Spacing.sm,
      padding: Spacing.md,
      paddingTop: Spacing.sm,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.lg,
      backgroundColor: colors.bgCard,
    },
    heading: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.md },
    // The padding shows only above and below a title of two lines.
    title: { ...boldText(19), flex: 1, paddingVertical: Spacing.sm, color: colors.textPrimary },
  });
