/*
 * Shows a season's terms on one card: the amounts on top, then a row for each term, then the
 * notes. The figures come ready-made in `review`, in cents, and are only formatted here. `Row`
 * draws a plain line or, if given a handler, a button that leads to where the value is edited. The
 * card holds no state: a new billing day or an edit goes to the host, which passes new props back.
 */
import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { money } from '@/core/money';
import { frequencyLabel, t, tPlural } from '@/i18n/messages';
import { shortDate, visitDate } from '@/seasonal/format';
import type { BillingDay, BillingSchedule, SeasonReview } from '@/seasonal/schedule';

export interface AgreementProps {
  clientName: string;
  serviceName: string;
  /** What each visit covers. */
  scopeLines: readonly string[];
  notes?: string;
  frequency: string;
  /**
   * Editable through `onEditFirstVisit`, as the last visit is through `onEditFinish`; the other
   * rows with a plain value can't be pressed.
   */
  firstVisit: string;
  /** "09:00", or "~09:00" where it isn't fixed. */
  firstVisitTime?: string | null;
  billingDay: BillingDay;
  onBillingDayChange: (day: BillingDay) => void;
  currencySymbol: string;
  onEditFirstVisit: () => void;
  onEditFinish: () => void;
}

interface Props extends AgreementProps {
  review: SeasonReview;
  /** The season is being booked, so it can't be edited. */
  isFixed?: boolean;
}

/**
 * `as const` keeps 1 and 15 as literal types, so that they fit `BillingDay`, and the keys as
 * literals for `t`.
 */
const BILLING_DAYS = [
  [1, 'quickAdd.firstOfMonth'],
  [15, 'quickAdd.fifteenthOfMonth'],
] as const;

/** The agreement as the client will see it. */
export function AgreementCard({ review, isFixed, currencySymbol: symbol, scopeLines, ...props }: Props) {
  const styles = useThemedStyles(makeStyles);
  // Notes made of blanks alone become an empty string, and their section is left out.
  const notes = props.notes?.trim();
  // A plain function, not a component, for the two large amounts in the head of the card.
  const figure = (label: string, cents: number) => (
    <View style={styles.figure}>
      <Text style={styles.detail}>{label}</Text>
      <Text style={styles.amount}>{money(cents, symbol)}</Text>
    </View>
  );
  // The scope is listed only from two lines up. A missing time is filtered out before the join, so
  // the first visit then shows its date without a trailing dot. `isFixed` turns off both edit rows
  // and the billing chips, which would otherwise change the terms during the booking.
  return (
    <View style={styles.card}>
      <View style={styles.head}>
        <Text style={styles.label}>{props.clientName}</Text>
        <Text style={styles.service}>{props.serviceName}</Text>
        {scopeLines.length > 1 ? (
          <Text style={styles.detail}>
            {t('seasonals.eachVisitCovers', { scope: scopeLines.join(' + ') })}
          </Text>
        ) : null}
        <View style={styles.figures}>
          {figure(t('seasonals.eachMonth'), review.monthlyAmountCents)}
          {figure(t('seasonals.seasonTotal'), review.seasonTotalCents)}
        </View>
      </View>

      <Row label={t('seasonals.perVisit')} value={money(review.visitPriceCents, symbol)} />
      <Row label={t('seasonals.howOften')} value={frequencyLabel(props.frequency)} />
      <Row
        label={t('seasonals.firstVisit')}
        value={[visitDate(props.firstVisit), props.firstVisitTime].filter(Boolean).join(' · ')}
        disabled={isFixed}
        onPress={props.onEditFirstVisit}
      />
      <Row
        label={t('seasonals.visits')}
        value={tPlural('seasonals.visitCountPlural', review.visits)}
        detail={t('seasonals.visitsUntil', { last: visitDate(review.lastVisit) })}
        disabled={isFixed}
        onPress={props.onEditFinish}
      />
      <Row label={t('quickAdd.billOn')}>
        <ChipRow label={t('quickAdd.billOn')}>
          {BILLING_DAYS.map(([day, key]) => (
            <Chip
              key={day}
              label={t(key)}
              selected={day === props.billingDay}
              disabled={isFixed}
              onPress={() => props.onBillingDayChange(day)}
            />
          ))}
        </ChipRow>
      </Row>
      <Row
        label={t('seasonals.monthlyBills')}
        value={billsText(review, symbol)}
        detail={`${shortDate(review.firstBillingDate)} – ${shortDate(review.lastBillingDate)}`}
      />
      {notes ? (
        <View style={styles.notes}>
          <Text style={styles.label}>{t('seasonals.scope')}</Text>
          <Text style={styles.noteText}>{notes}</Text>
        </View>
      ) : null}
    </View>
  );
}

function billsText(bills: BillingSchedule, symbol: string): string {
  const { totalPayments: count, monthlyAmountCents, lastBillCents } = bills;
  const amount = money(monthlyAmountCents, symbol);
  // The last bill is named apart when it differs. With 7 payments of 12000 cents and a last one of
  // 9000, the text gets a count of 6, the amount of 120 and a last bill of 90. The count is
  // lowered by one because `totalPayments` includes that last bill.
  return lastBillCents === monthlyAmountCents
    ? t('seasonals.monthlyBillsValue', { count, amount })
    : t('seasonals.monthlyBillsThenLast', { count: count - 1, amount, last: money(lastBillCents, symbol) });
}

interface RowProps {
  label: string;
  /**
   * Left out when `children` are given.
   */
  value?: string;
  detail?: string;
  disabled?: boolean;
  /** Leads to where the value is chosen. */
  onPress?: () => void;
  /** Shown in place of the value. */
  children?: ReactNode;
}

/**
 * Used for each term on the card, so that label, value and detail line up whether or not the row
 * can be pressed.
 */
function Row({ label, value, detail, disabled, onPress, children }: RowProps) {
  const styles = useThemedStyles(makeStyles);
  // Shared by both forms of the row. `??` falls back to the value only when there are no children.
  const content = (
    <>
      <Text style={styles.label}>{label}</Text>
      <View style={styles.values}>
        {children ?? <Text style={styles.value}>{value}</Text>}
        {detail ? <Text style={styles.detail}>{detail}</Text> : null}
      </View>
    </>
  );
  // Without a handler the row isn't a button. The billing row relies on this: its chips are
  // buttons themselves and mustn't sit inside another one.
  if (!onPress) return <View style={styles.row}>{content}</View>;
  // The label joins the texts that are present into one name, such as "First visit, 5 March", so
  // the row is read as a whole. The handler is wrapped so that the press event doesn't reach the
  // host's callback.
  return (
    <Pressable
      role="button"
      aria-label={[label, value, detail].filter(Boolean).join(', ')}
      disabled={disabled}
      onPress={() => onPress()}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      {content}
      <Icon name="chevron-forward" size={18} color={styles.detail.color} />
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) => {
  // The line above a row belongs to the row itself, so an optional section such as the notes
  // brings its own divider and leaves none behind when it is absent.
  const divided = { paddingHorizontal: Spacing.md, borderTopWidth: 1, borderTopColor: colors.border };
  // `overflow: 'hidden'` on the card clips the head's background and a pressed row to the rounded
  // corners.
  return StyleSheet.create({
    card: { borderWidth: 1, borderColor: colors.border, borderRadius: Radius.lg, overflow: 'hidden' },
    head: { gap: 2, padding: Spacing.md, backgroundColor: colors.bgCanvas },
    service: { ...boldText(22), color: colors.textPrimary },
    figures: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm, marginTop: Spacing.sm },
    figure: { flexGrow: 1 },
    amount: { ...boldText(28), color: colors.textPrimary },
    row: {
      ...divided,
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingVertical: 6,
    },
    pressed: { backgroundColor: colors.bgSecondary },
    label: { fontSize: 15, lineHeight: 20, color: colors.textSecondary },
    values: { flex: 1, alignItems: 'flex-end' },
    value: { ...boldText(16), textAlign: 'right', color: colors.textPrimary },
    detail: textStyles(colors).hint,
    notes: { ...divided, gap: Spacing.xs, paddingVertical: 12 },
    noteText: { fontSize: 15, lineHeight: 21, color: colors.textPrimary },
  });
};
