import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import type { PortalInvoice, PortalQuote } from '../../../../supabase/functions/client-portal/wire';

const STANDINGS: Record<PortalInvoice['standing'], TextKey> = {
  due: 'portal.due',
  overdue: 'portal.overdue',
  failed: 'portal.paymentFailed',
  processing: 'portal.processing',
  ask_first: 'portal.askFirst',
  paid: 'portal.paidOn',
  refunded: 'portal.refunded',
  disputed: 'portal.disputed',
  paid_again: 'portal.paidAgain',
};
const URGENT: PortalInvoice['standing'][] = ['overdue', 'failed'];
/** States whose text contains a date. */
const DATED: PortalInvoice['standing'][] = ['due', 'overdue', 'paid'];

interface Props {
  document: PortalInvoice | PortalQuote;
  business: string;
}

/** An invoice or a quote. It leads to its own page, where it is paid or accepted. */
export function DocumentRow({ document, business }: Props) {
  const texts = useTextStyles();
  const colors = useTheme();
  const { number, amount, token } = document;
  const address = token && `/invoice?t=${encodeURIComponent(token)}`;
  const isUrgent = 'standing' in document && URGENT.includes(document.standing);
  const state = stateOf(document, business);
  return (
    <Pressable
      role={address ? 'link' : undefined}
      disabled={!address}
      onPress={() => address && sitePage.goTo(address)}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <View style={styles.words}>
        <Text style={texts.body}>
          {t('standing' in document ? 'portal.invoice' : 'portal.quote', { number }).trim()}
        </Text>
        {state ? <Text style={[texts.hint, isUrgent && { color: colors.danger }]}>{state}</Text> : null}
      </View>
      <Text style={texts.label}>{amount}</Text>
      {/* Not an icon: that would load a font of 390 kB. */}
      {address ? (
        <Text aria-hidden style={texts.quiet}>
          ›
        </Text>
      ) : null}
    </Pressable>
  );
}

function stateOf(document: PortalInvoice | PortalQuote, business: string): string | null {
  if (!('standing' in document))
    return document.validUntil && t('portal.validUntil', { day: document.validUntil });
  const { standing, day, refunded } = document;
  if (day && refunded) return t('portal.partRefunded', { day, amount: refunded });
  return DATED.includes(standing)
    ? day && t(STANDINGS[standing], { day })
    : t(STANDINGS[standing], { business });
}

const styles = StyleSheet.create({
  row: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.sm,
    paddingVertical: Spacing.xs,
  },
  words: { flex: 1 },
  pressed: { opacity: 0.5 },
});
