import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from './textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from './theme';

export function StepTitle({ title, hint }: { title: string; hint?: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.heading}>
      <Text role="heading" style={styles.title}>
        {title}
      </Text>
      {hint ? <Text style={styles.hint}>{hint}</Text> : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: { gap: Spacing.xs },
    title: { ...boldText(20), color: colors.textPrimary },
    hint: textStyles(colors).hint,
  });
