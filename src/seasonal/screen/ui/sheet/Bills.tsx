import { useMemo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { getBusinessToday } from '@/core/businessDay';
import { money, toCents } from '@/core/money';
import { t, type TextKey } from '@/i18n/messages';
import { buildInvoiceViewUrl } from '@/app/site/invoiceLinks';
import { billingEmailOf } from '../../../../../supabase/functions/_shared/documents/records';
import { amountOf } from '../../../../../supabase/functions/_shared/invoices/amountAsked';
import { type BillScheduleRow, billSchedule } from '../../../agreements';
import { shortDate } from '../../../format';
import type { SeasonalAgreement } from '../../../types';
import { isAgreed } from '../stages';
import { openPage } from './openPage';
import { Panel } from './Panel';
import { billState } from './states';

export function Bills({ agreement }: { agreement: SeasonalAgreement }) {
  const styles = useThemedStyles(makeStyles);
  const rows = useMemo(() => billSchedule(agreement), [agreement]);
  const { paidBills: paid, totalPayments: total } = agreement;
  const way = t(wayOf(agreement));
  if (!rows.length) return null;
  return (
    <Panel
      title={
        isAgreed(agreement)
          ? t('seasonals.billsTitle', { paid, total })
          : t('seasonals.billsPlannedTitle', { count: total })
      }
    >
      <View>
        {rows.map((row) => (
          <BillLine key={row.kind === 'issued' ? row.bill.id : row.number} row={row} way={way} />
        ))}
      </View>
      {isAgreed(agreement) ? null : <Text style={styles.hint}>{t('seasonals.billsPlannedHint')}</Text>}
    </Panel>
  );
}

function wayOf({ autoPay, client }: SeasonalAgreement): TextKey {
  if (autoPay === 'on') return 'seasonals.billAutoPay';
  return billingEmailOf(client) ? 'seasonals.billPayLink' : 'seasonals.billNoEmail';
}

function BillLine({ row, way }: { row: BillScheduleRow; way: string }) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  if (row.kind === 'upcoming') {
    return (
      <View style={styles.line}>
        <View style={styles.texts}>
          <Text style={[styles.label, styles.upcoming]}>{labelOf(row.number, row.date)}</Text>
          <Text style={styles.hint}>{way}</Text>
        </View>
        <Text style={[styles.label, styles.upcoming]}>{money(row.amountCents)}</Text>
      </View>
    );
  }

  const { bill } = row;
  const [text, tone] = billState(bill, getBusinessToday());
  return (
    <Pressable
      role="link"
      onPress={() => openPage(buildInvoiceViewUrl(bill.share_token))}
      style={({ pressed }) => [styles.line, pressed && styles.pressed]}
    >
      <View style={styles.texts}>
        <Text style={styles.label}>{labelOf(row.number, bill.issue_date)}</Text>
        <Text style={[styles.hint, { color: toneColors(colors, tone).color }]}>{text}</Text>
      </View>
      <Text style={styles.label}>{money(toCents(amountOf(bill)))}</Text>
      <Icon name="open-outline" size={18} color={colors.textSecondary} />
    </Pressable>
  );
}

const labelOf = (n: number, day: string | null): string => t('seasonals.billN', { n, date: shortDate(day) });

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    line: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingVertical: Spacing.xs,
    },
    pressed: { opacity: 0.5 },
    texts: { flex: 1 },
    label: textStyles(colors).label,
    upcoming: { color: colors.textSecondary },
    hint: textStyles(colors).hint,
  });
