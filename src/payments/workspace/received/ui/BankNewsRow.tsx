import { Pressable, StyleSheet, Text } from 'react-native';
import { useNeedsYou } from '@/app/attention/needsYou';
import { boldText, Radius, Spacing, useTheme } from '@/app/ui/theme';
import { type Tone, toneColors } from '@/app/ui/tones';
import { t } from '@/i18n/messages';

function bankNews(isBroken: boolean, waiting: number, isRead: boolean): [text: string, tone: Tone] {
  if (isBroken) return [t('phase7.bankRowBroken'), 'danger'];
  if (waiting > 0) return [t('phase7.bankRowToMatch', { count: waiting }), 'warning'];
  return isRead ? [t('phase7.bankRowAllMatched'), 'success'] : [t('phase7.bankSheetTitle'), 'quiet'];
}

/** Says whether the bank feed needs the owner, and leads to it. */
export function BankNewsRow({ onPress }: { onPress: () => void }) {
  const { counts, hasBankNews } = useNeedsYou();
  const [text, tone] = bankNews(counts.bankBroken > 0, counts.bank, hasBankNews);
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
