import { Pressable, StyleSheet, Text, type StyleProp, type ViewStyle } from 'react-native';
import { boldText, Spacing, useTheme } from './theme';

interface Props {
  label: string;
  disabled?: boolean;
  onPress: () => void;
  testID?: string;
  /** Its place among its neighbours. */
  style?: StyleProp<ViewStyle>;
}

/** A button that looks like a link: for what matters least on a screen. */
export function LinkButton({ label, disabled, onPress, testID, style }: Props) {
  const { primary } = useTheme();
  return (
    <Pressable
      role="button"
      disabled={disabled}
      onPress={onPress}
      testID={testID}
      style={({ pressed }) => [styles.link, (pressed || disabled) && styles.dimmed, style]}
    >
      <Text style={[styles.label, { color: primary }]}>{label}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  link: { minWidth: 48, minHeight: 48, justifyContent: 'center', paddingVertical: Spacing.sm },
  label: boldText(16),
  dimmed: { opacity: 0.5 },
});
