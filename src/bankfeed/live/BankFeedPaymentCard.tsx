/*
 * Renders one bank payment as a card: amount, date and description at the top, and below them a
 * body chosen by the variant and the payment's action. The props are handed down whole to `State`,
 * which picks `Muted`, `Matched`, `Review` or `BestGuess`, or shows nothing. The card sends
 * nothing itself: taps go out through optional callbacks, and the sole state kept here is the
 * remember switch of a guess. The host decides when buttons are disabled and how cents and days
 * are worded.
 */
import { type Ref, useState } from 'react';
import { StyleSheet, Text, View, type ViewInstance } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon, type IconName } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, cardStyle, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, type TextKey } from '@/i18n/messages';
import type { DifferenceKind } from '../../../supabase/functions/_shared/bank/types';
import type { FeedAllocation, FeedInvoice, FeedPayment } from '../types';
import { invoiceNumberAndClient } from './feedTexts';
import { autoReasonCopy, reasonCopy } from './reasonCopy';

interface Props {
  payment: FeedPayment;
  /** The feed's invoices, among them those of this payment. */
  invoices: FeedInvoice[];
  /** The confirmed match of a matched payment. */
  allocation?: FeedAllocation;
  /**
   * Picks the tint as well as the body, since the name is also looked up as a key of the
   * stylesheet. A new variant needs a style of the same name in `makeStyles` and a branch in
   * `State`.
   */
  variant: 'matched' | 'needsYes' | 'muted';
  highlight?: boolean;
  money: (cents: number) => string;
  dateLabel: (day: string | null) => string;
  disabled?: boolean;
  onConfirm?: (invoiceId: string, remember: boolean) => void;
  onReject?: () => void;
  /** The owner wants to say who paid. */
  onPick?: () => void;
  /** The owner says that the payment paid no invoice. */
  onDismiss?: () => void;
  onRestore?: () => void;
  /** Absent where a match can't be undone. */
  onUndo?: () => void;
  /** The payer may be remembered for the client. */
  canRemember?: boolean;
  /** The owner can say who paid although no invoice is proposed. */
  canPick?: boolean;
  /** Lets the host scroll to the card. */
  ref?: Ref<ViewInstance>;
}

export function BankFeedPaymentCard(props: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const { payment, variant, highlight, money, dateLabel, ref } = props;
  // The sign is taken off before formatting and put in front by hand, so that it stands before the
  // currency symbol: −1250 goes to `money` as 1250 and comes out as −$12.50.
  const { amountMinor, description } = payment;
  return (
    <View
      role="group"
      aria-label={description}
      ref={ref}
      style={[styles.card, styles[variant], highlight && styles.highlight]}
    >
      <View style={styles.line}>
        <Text style={styles.amount}>{amountMinor < 0 ? `−${money(-amountMinor)}` : money(amountMinor)}</Text>
        <Text style={styles.text}>{dateLabel(payment.date)}</Text>
      </View>
      <Text numberOfLines={2} style={styles.text}>
        {description}
      </Text>
      <State {...props} />
    </View>
  );
}

/**
 * The variant is tested before the action, so a muted payment never shows questions, whatever its
 * action. A `needsYes` payment whose action is neither `review` nor `best_guess` gets no body.
 */
function State(props: Props) {
  const { payment, invoices, variant } = props;
  // Ids missing from `invoices` drop out: for ids a and b with just b in the feed, `named` holds b
  // alone. A matched payment with none left shows its head without a body, so without Undo too.
  const named = payment.invoiceIds.flatMap((id) => invoices.find((invoice) => invoice.id === id) ?? []);
  if (variant === 'muted') return <Muted {...props} />;
  if (variant === 'matched') return named.length > 0 ? <Matched {...props} paid={named} /> : null;
  if (payment.action === 'review') return <Review {...props} />;
  // Counts the payment's own ids, not the invoices found. With ids a and b of which just b is in
  // the feed, `named` has one entry, yet the guess was of two, so no Confirm is offered for half
  // of it.
  const isOneGuess = payment.action === 'best_guess' && payment.invoiceIds.length === 1;
  return isOneGuess && named[0] ? <BestGuess {...props} guess={named[0]} /> : null;
}

/**
 * A full `Record`, so a kind added to the shared type doesn't compile until it has a text here.
 */
const DIFFERENCES: Record<DifferenceKind, TextKey> = {
  bank_fee: 'bankFeed.matchedBankFee',
  discount: 'bankFeed.matchedDiscount',
  tip: 'bankFeed.matchedTip',
};

function Matched({ payment, allocation, paid, money, disabled, onUndo }: Props & { paid: FeedInvoice[] }) {
  const styles = useThemedStyles(makeStyles);
  const { action, description, differenceKind, differenceMinor } = payment;
  // The allocation's reason goes first, and the payment's own steps in where no allocation was
  // given. `owner_confirmed` prints no reason line below the pill.
  const reason = allocation?.reason ?? payment.reason;
  // Null unless the match was made automatically; `reasonCopy` then words the reason instead.
  const autoReason = action === 'auto_confirmed' ? autoReasonCopy(reason, description) : null;
  return (
    <>
      {paid.map((invoice) => (
        <Text key={invoice.id} style={styles.strong}>
          → {invoiceNumberAndClient(invoice)}
        </Text>
      ))}
      {differenceKind && differenceMinor ? (
        <Text style={styles.text}>{t(DIFFERENCES[differenceKind], { amount: money(differenceMinor) })}</Text>
      ) : null}
      <View style={styles.line}>
        <Pill
          icon="checkmark"
          text={t(allocation?.auto ? 'bankFeed.markedPaid' : 'bankFeed.confirmedByYou')}
        />
        {onUndo ? <LinkButton label={t('bankFeed.undo')} disabled={disabled} onPress={onUndo} /> : null}
      </View>
      {reason === 'owner_confirmed' ? null : (
        <Text style={styles.text}>{autoReason ?? reasonCopy(reason)}</Text>
      )}
    </>
  );
}

function BestGuess(props: Props & { guess: FeedInvoice }) {
  const { payment, guess, canRemember = false, disabled, onConfirm, onReject } = props;
  const styles = useThemedStyles(makeStyles);
  // Starts switched on, but counts just while the switch is shown: without `canRemember` the
  // answer goes out with false, so no payer is remembered without the owner having seen the
  // question.
  const [remembers, setRemembers] = useState(true);
  return (
    <>
      <Text style={styles.strong}>
        {t('bankFeed.looksLike', { client: guess.clientName, number: guess.number ?? '—' })}
      </Text>
      <Text style={styles.text}>{reasonCopy(payment.reason)}</Text>
      {canRemember ? (
        <SwitchRow title={t('bankFeed.rememberPayer')} value={remembers} onChange={setRemembers} />
      ) : null}
      <View style={styles.answers}>
        <Button
          icon="checkmark"
          label={t('bankFeed.confirm')}
          disabled={disabled}
          onPress={() => onConfirm?.(guess.id, canRemember && remembers)}
          style={styles.answer}
        />
        <Button
          variant="quiet"
          label={t('bankFeed.notThisOne')}
          disabled={disabled}
          onPress={() => onReject?.()}
          style={styles.answer}
        />
      </View>
    </>
  );
}

function Review({ payment, canPick, disabled, onPick, onDismiss }: Props) {
  const styles = useThemedStyles(makeStyles);
  // Proposed invoices are enough for a choice, even where `canPick` is false or absent.
  const hasChoice = canPick || payment.invoiceIds.length > 0;
  // Payers who repeat an old invoice number may mean an unpaid invoice.
  const noneFits = payment.reason === 'already_paid' ? null : 'bankFeed.noneFit';
  // With a choice the line asks who paid. Without one it says that none fits, except for
  // `already_paid`, where the line is left out and the reason stands alone above the dismiss
  // button.
  const question = hasChoice ? 'bankFeed.whoPaid' : noneFits;
  return (
    <>
      {payment.reason === 'none' ? null : <Text style={styles.strong}>{reasonCopy(payment.reason)}</Text>}
      {question ? <Text style={styles.text}>{t(question)}</Text> : null}
      <View style={styles.answers}>
        {hasChoice ? (
          <Button
            label={t('bankFeed.whoPaid')}
            disabled={disabled}
            onPress={() => onPick?.()}
            style={styles.answer}
          />
        ) : null}
        <Button
          variant="quiet"
          label={t('bankFeed.notAnInvoice')}
          disabled={disabled}
          onPress={() => onDismiss?.()}
          style={styles.answer}
        />
      </View>
    </>
  );
}

/**
 * Of the reasons, just `not_an_invoice` can be taken back, as that one is the owner's own answer.
 * The link also needs `onRestore`.
 */
function Muted({ payment, disabled, onRestore }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.line}>
      <Text style={[styles.text, styles.filling]}>{reasonCopy(payment.reason)}</Text>
      {payment.status === 'pending' ? <Pill text={t('bankFeed.pending')} /> : null}
      {payment.reason === 'not_an_invoice' && onRestore ? (
        <LinkButton label={t('bankFeed.reviewAgain')} disabled={disabled} onPress={onRestore} />
      ) : null}
    </View>
  );
}

function Pill({ icon, text }: { icon?: IconName; text: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.pill}>
      {icon ? <Icon name={icon} size={16} color={styles.pillText.color} /> : null}
      <Text style={styles.pillText}>{text}</Text>
    </View>
  );
}

/**
 * `matched`, `needsYes` and `muted` must keep the names of the variants, which index this sheet.
 * The card lists `highlight` after them, so its border colour wins over the variant's.
 */
const makeStyles = (colors: ThemePalette) => {
  const { title, label, hint } = textStyles(colors);
  return StyleSheet.create({
    card: cardStyle(colors),
    matched: { borderColor: colors.successSoft, backgroundColor: colors.successBg },
    needsYes: { borderColor: colors.warning, backgroundColor: colors.warningBg },
    muted: { opacity: 0.7 },
    highlight: { borderWidth: 2, borderColor: colors.textPrimary },
    line: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      justifyContent: 'space-between',
      gap: Spacing.sm,
    },
    filling: { flex: 1 },
    amount: title,
    strong: label,
    /** In the main text colour: the paler colour of hints is hard to read on the tinted and muted cards. */
    text: { ...hint, color: colors.textPrimary },
    answers: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm },
    answer: { flexGrow: 1 },
    pill: {
      flexShrink: 1,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.xs,
      paddingHorizontal: Spacing.sm,
      paddingVertical: Spacing.xs,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.sm,
      backgroundColor: colors.bgCard,
    },
    pillText: { ...boldText(14), flexShrink: 1, color: colors.textPrimary },
  });
};
