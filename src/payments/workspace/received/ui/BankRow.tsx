import { Pressable, StyleSheet, Text } from 'react-native';
import { useNeedsYou } from '@/app/attention/needsYou';
import { boldText, Radius, Spacing, useTheme } from '@/app/ui/theme';
import { type Tone, toneColors } from '@/app/ui/tones';
import { t } from '@/i18n/messages';

function bankNews(isBroken: boolean, waiting: number): [text: string, tone: Tone] {
  if (isBroken) return [t('phase7.bankRowBroken'), 'danger'];
  if (waiting > 0) return [t('phase7.bankRowToMatch', { count: waiting }), 'warning'];
  return [t('phase7.bankRowAllMatched'), 'success'];
}

/** Says whether the bank feed needs the owner, and leads to it. */
export function BankRow({ onPress }: { onPress: () => void }) {
  const { bankBroken, bank } = useNeedsYou().counts;
  const [text, tone] = bankNews(bankBroken > 0, bank);
  const { color, backgroundColor } = toneColors(useTheme(), tone);
  return (
    <Pressable role="button" aria-label={text} onPress={onPress} style={[styles.row, { backgroundColor }]}>
      <Text style={[styles.text, { color }]}>{text}</Text>
      <Text style={[styles.mark, { color }]}>›</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.sm,
    paddingHorizontal: Spacing.md,
    paddingVertical: Spacing.sm,
    borderRadius: Radius.md,
  },
  text: { ...boldText(16), flex: 1 },
  mark: boldText(22),
});
