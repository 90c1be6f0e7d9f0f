import { StyleSheet, Text } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

export function ReportNote({
  text,
  isWarning,
  testID,
  onPress,
}: {
  text: string;
  isWarning?: boolean;
  testID?: string;
  /** Opens what the sentence is about. */
  onPress?: () => void;
}) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Text
      testID={testID}
      role={onPress && 'link'}
      style={[isWarning ? styles.warning : styles.plain, onPress && styles.link]}
      onPress={onPress}
    >
      {text}
    </Text>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    plain: textStyles(colors).hint,
    link: { textDecorationLine: 'underline' },
    warning: {
      ...boldText(14),
      padding: Spacing.sm,
      borderRadius: Radius.sm,
      overflow: 'hidden',
      color: colors.warningText,
      backgroundColor: colors.warningBg,
    },
  });
