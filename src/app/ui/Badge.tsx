import { StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from './Icon';
import { boldText, Radius, Spacing, useTheme } from './theme';
import { type Tone, toneColors } from './tones';

interface Props {
  label: string;
  tone: Tone;
  icon?: IconName;
}

/** Names the state of the thing beside it. */
export function Badge({ label, tone, icon }: Props) {
  const { color, backgroundColor } = toneColors(useTheme(), tone);
  return (
    <View style={[styles.badge, { backgroundColor }]}>
      {icon ? <Icon name={icon} size={14} color={color} /> : null}
      <Text style={[styles.label, { color }]}>{label}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  badge: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    maxWidth: '100%',
    paddingHorizontal: Spacing.sm,
    paddingVertical: 3,
    borderRadius: Radius.sm,
  },
  label: { flexShrink: 1, ...boldText(13) },
});
