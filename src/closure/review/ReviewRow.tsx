import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { embeddedRow } from '@/core/embedded';
import { amountWithCents, readStoredAmount } from '@/core/money';
import { t } from '@/i18n/messages';
import { workCardStyles } from '@/run/cards/cardFrame';
import { jobDisplayAddress } from '@/jobs/place';
import type { ReviewedJob } from './reviewedJob';

/** What a review may add to a job's row. */
export interface ReviewNotes {
  date?: string;
  /** How the invoice reaches the client */
  delivery?: string;
  /** The card fee that the client pays on top */
  fee?: number;
  /** Nothing is sent to the client automatically. */
  isUnreached?: boolean;
}

interface Props {
  job: ReviewedJob;
  notes: ReviewNotes;
  /** Shows the row in green: the client is charged, or the invoice was sent. */
  isCharge: boolean;
  symbol?: string;
  buttons: ReactNode;
}

export function ReviewRow({ job, notes, isCharge, symbol, buttons }: Props) {
  const { date, delivery, fee, isUnreached } = notes;
  const { warningText } = useTheme();
  const styles = useThemedStyles(makeStyles);
  const client = embeddedRow(job.clients);
  const place = [jobDisplayAddress(job, client?.address_text), date].filter(Boolean).join(' · ');
  return (
    <View role="group" aria-label={client?.name} style={[styles.row, isCharge && styles.charge]}>
      <View style={styles.texts}>
        <Text style={styles.name}>{client?.name || t('dayClosure.unknown')}</Text>
        <Text style={styles.detail}>{job.service_type || t('dayClosure.service')}</Text>
        {place ? (
          <View style={styles.place}>
            <Icon name="map-outline" size={14} color={styles.detail.color} />
            <Text numberOfLines={date ? undefined : 1} style={[workCardStyles.addressText, styles.placeText]}>
              {place}
            </Text>
          </View>
        ) : null}
        {delivery ? <Text style={[styles.detail, isUnreached && styles.unreached]}>{delivery}</Text> : null}
      </View>
      <View style={styles.side}>
        <View style={styles.amounts}>
          <Text style={styles.price}>{amountWithCents(readStoredAmount(job.price), symbol)}</Text>
          {fee ? <Text style={styles.detail}>+{amountWithCents(fee, symbol)}</Text> : null}
          {isUnreached ? <Icon name="call-outline" size={18} color={warningText} /> : null}
        </View>
        <View>{buttons}</View>
      </View>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      columnGap: Spacing.sm,
      marginBottom: Spacing.sm,
      paddingLeft: Spacing.md,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    charge: { borderColor: colors.successBg, backgroundColor: colors.successBg },
    // The price and the buttons wrap below in large text, instead of squeezing the texts.
    texts: { flex: 1, minWidth: 120, gap: 2, paddingVertical: Spacing.sm },
    name: textStyles(colors).label,
    detail: textStyles(colors).hint,
    place: { flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    placeText: { color: colors.textPrimary },
    unreached: { ...boldText(14), color: colors.warningText },
    side: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm, marginLeft: 'auto' },
    amounts: { alignItems: 'flex-end', gap: 2 },
    price: textStyles(colors).label,
  });
