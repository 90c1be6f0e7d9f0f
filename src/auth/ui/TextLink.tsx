import { Pressable, StyleSheet, Text } from 'react-native';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  /** The text before the link. */
  lead?: string;
  label: string;
  disabled?: boolean;
  onPress: () => void;
}

export function TextLink({ lead, label, disabled, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="link"
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.line, (pressed || disabled) && styles.dimmed]}
    >
      <Text style={styles.lead}>
        {lead ? `${lead} ` : ''}
        <Text style={styles.label}>{label}</Text>
      </Text>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    line: { minHeight: 44, alignSelf: 'center', justifyContent: 'center', paddingHorizontal: Spacing.md },
    dimmed: { opacity: 0.5 },
    lead: { fontSize: 15, lineHeight: 20, textAlign: 'center', color: colors.textSecondary },
    label: { ...boldText(16), color: colors.textPrimary },
  });
