import { Pressable, StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { t } from '@/i18n/messages';
import type { ListedReceipt } from '../listedReceipts';
import { BADGES, PaymentBadge } from './PaymentBadge';

interface Props {
  line: ListedReceipt;
  onOpen: () => void;
  onOpenClient: (clientId: string) => void;
}

export function ReceiptCard({ line, onOpen, onOpenClient }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { refundState, invoiceId, clientId } = line.receipt;
  const { color } = toneColors(useTheme(), BADGES[refundState ?? 'paid'].tone);
  return (
    <>
      {line.isFirstOfDay ? (
        <Text role="heading" style={styles.day}>
          {line.day}
        </Text>
      ) : null}
      <View style={[styles.card, { borderLeftColor: color }]}>
        <Pressable
          role="button"
          onPress={onOpen}
          style={({ pressed }) => [styles.facts, pressed && styles.pressed]}
        >
          <View style={styles.row}>
            <Text style={styles.name}>{line.name}</Text>
            <Text style={[styles.amount, refundState && { color }]}>{line.amount}</Text>
          </View>
          <View style={styles.row}>
            <Text style={styles.subject}>{line.subject}</Text>
            <Text style={styles.hint}>{line.day}</Text>
          </View>
          {refundState ? <PaymentBadge badge={refundState} /> : null}
        </Pressable>
        {!invoiceId && clientId ? (
          <LinkButton
            label={t('quotes.viewClient')}
            onPress={() => onOpenClient(clientId)}
            style={styles.link}
          />
        ) : null}
      </View>
    </>
  );
}

function makeStyles(colors: ThemePalette) {
  const { label, title, hint } = textStyles(colors);
  return StyleSheet.create({
    day: { ...label, color: colors.textSecondary, marginTop: Spacing.md },
    card: {
      marginTop: Spacing.sm,
      borderWidth: 1,
      borderLeftWidth: 4,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    facts: { gap: Spacing.xs, padding: Spacing.md },
    pressed: { opacity: 0.5 },
    row: { flexDirection: 'row', gap: Spacing.sm },
    name: { ...title, flex: 1, minWidth: 0 },
    amount: title,
    subject: { ...hint, flex: 1 },
    hint,
    link: { paddingHorizontal: Spacing.md, borderTopWidth: 1, borderTopColor: colors.border },
  });
}
