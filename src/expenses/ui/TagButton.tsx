import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, useTheme } from '@/app/ui/theme';
import { type Tone, toneColors } from '@/app/ui/tones';

interface Props {
  label: string;
  /** What a tap does, where the label doesn't say it. */
  action?: string;
  icon?: IconName;
  /** After the label. */
  endIcon?: IconName;
  tone?: Tone;
  /** The card behind the tag is tinted. */
  isOnTone?: boolean;
  disabled?: boolean;
  onPress: () => void;
}

/** A small label that can be tapped. The space around it takes the tap too. */
export function TagButton({ label, action, icon, endIcon, tone, isOnTone, disabled, onPress }: Props) {
  const colors = useTheme();
  const { color, backgroundColor } = tone
    ? toneColors(colors, tone)
    : { color: colors.textPrimary, backgroundColor: colors.bgSecondary };
  return (
    <Pressable
      role="button"
      aria-label={action ? `${label}, ${action}` : undefined}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.button, (pressed || disabled) && styles.dimmed]}
    >
      <View style={[styles.tag, { backgroundColor: isOnTone ? colors.bgCard : backgroundColor }]}>
        {icon ? <Icon name={icon} size={16} color={color} /> : null}
        <Text style={[styles.label, { color }]}>{label}</Text>
        {endIcon ? <Icon name={endIcon} size={16} color={color} /> : null}
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { minWidth: 48, maxWidth: '100%', minHeight: 48, justifyContent: 'center' },
  dimmed: { opacity: 0.5 },
  tag: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.xs,
    paddingHorizontal: Spacing.sm + 2,
    paddingVertical: 6,
    borderRadius: Radius.lg,
  },
  label: { ...boldText(14), flexShrink: 1 },
});
