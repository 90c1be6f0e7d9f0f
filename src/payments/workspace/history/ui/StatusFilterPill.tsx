import { Pressable, StyleSheet, Text } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { boldText, Radius, Spacing, useTheme } from '@/app/ui/theme';
import { type Tone, toneColors } from '@/app/ui/tones';

interface Props {
  label: string;
  count?: number;
  amount?: string;
  tone: Tone;
  selected: boolean;
  onPress: () => void;
}

export function StatusFilterPill(props: Props) {
  const { label, count, amount, tone, selected, onPress } = props;
  const colors = useTheme();
  const { bgCard, textPrimary } = colors;
  const { color } = toneColors(colors, tone);
  return (
    <Pressable
      role="button"
      {...chosenState(selected)}
      onPress={onPress}
      style={({ pressed }) => [
        styles.pill,
        { borderColor: color, backgroundColor: selected ? color : bgCard },
        pressed && styles.pressed,
      ]}
    >
      <Text numberOfLines={1} style={[styles.label, { color: selected ? bgCard : textPrimary }]}>
        {count === undefined ? label : `${label} (${count})`}
      </Text>
      {amount ? (
        <Text
          adjustsFontSizeToFit
          numberOfLines={1}
          style={[styles.amount, { color: selected ? bgCard : color }]}
        >
          {amount}
        </Text>
      ) : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  pill: {
    flexGrow: 1,
    minHeight: 52,
    maxWidth: '100%',
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 6,
    paddingVertical: Spacing.xs,
    borderWidth: 1.5,
    borderRadius: Radius.md,
  },
  pressed: { opacity: 0.6 },
  label: boldText(14),
  amount: boldText(17),
});
