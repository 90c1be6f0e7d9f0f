/*
 * Builds the review page of the wizard: the lines, the totals and the setting rows scroll, while
 * the send footer stays below them. The page keeps no copy of the document: edits go out through
 * callbacks in the props, and the new values come back as props. It works out what the parts need
 * in common, namely the pricing of the business, the amount for the send button and the check for
 * negative lines. The setting rows reach the scroll view through a ref, so that a row that has
 * just opened can be brought into view.
 */
import { useRef } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { KeyboardSafeScrollView, type ScrollHandle } from '@/app/ui/KeyboardSafeScrollView';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { QuoteValidityChips, type ValidityField } from '../../delivery/QuoteValidityChips';
import { amountWithCents } from '@/core/money';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import type { FinancialsProfile } from '../../financials';
import { isMeaningful, type LineItem } from '../../lines/lineItems';
import type { WizardMode } from '../entry';
import { InvoiceTotals } from './InvoiceTotals';
import { businessPricing } from './pricing';
import { LineCard } from './review/LineCard';
import { ReviewRows } from './review/ReviewRows';
import { SendFooter } from './review/SendFooter';
import { sendButtonLabel } from './review/sendTexts';
import type {
  ReviewDelivery,
  ReviewMoney,
  ReviewNote,
  ReviewPayment,
  ReviewPhotos,
  ReviewRecipient,
} from './review/types';

export interface StepReviewProps {
  mode: WizardMode;
  isQuote: boolean;
  alreadySent: boolean;
  profile: FinancialsProfile & { business_name?: string | null };

  lines: readonly LineItem[];
  /**
   * Gets the whole new list, not just the line that changed.
   */
  onChangeLines: (lines: LineItem[]) => void;
  byQuantity?: boolean | null;
  /**
   * Comes from the wizard and governs sending. Whether the document may be saved is worked out
   * below from the lines, so the two can differ.
   */
  canSend: boolean;

  money: ReviewMoney;
  note: ReviewNote;
  /** Given only for a saved quote that isn't accepted. */
  quoteValidity?: ValidityField | null;
  photos?: ReviewPhotos | null;
  /** Absent for a quote, and for a job that already has an invoice. */
  payment?: ReviewPayment | null;
  recipient: ReviewRecipient;
  delivery: ReviewDelivery;
}

/** The page on which an invoice or a quote is checked, finished and sent. The wizard does the sending. */
export function StepReview(props: StepReviewProps) {
  const { mode, isQuote, profile, lines, quoteValidity, delivery } = props;
  useLanguage();
  const texts = useTextStyles();
  const scroll = useRef<ScrollHandle>(null);
  // The values of the business are spread last, so they win over the same names in `props.money`.
  // The totals and the setting rows both get this merged object, so they work from the same
  // figures.
  const money = { ...props.money, ...businessPricing(profile) };
  // Handed to the label of the send button: what the client pays, not what the business receives.
  const amount = amountWithCents(money.financials.clientPays, money.currencySymbol);
  // Even a draft can't have a negative line: its price is saved without the minus sign, which would raise the total.
  const canSave = !lines.some((line) => isMeaningful(line) && line.amount < 0);

  return (
    <View style={styles.step}>
      <KeyboardSafeScrollView ref={scroll} contentContainerStyle={styles.content}>
        <View style={styles.work}>
          <Text role="heading" style={texts.label}>
            {t('invoiceWizard.workHeading')}
          </Text>
          <LineCard
            lines={lines}
            onChange={props.onChangeLines}
            currencySymbol={money.currencySymbol}
            byQuantity={props.byQuantity}
          />
        </View>
        <InvoiceTotals {...money} showPassFeeControl={false} />
        {isQuote && quoteValidity ? <QuoteValidityChips {...quoteValidity} /> : null}
        <ReviewRows
          money={money}
          note={props.note}
          photos={props.photos}
          payment={props.payment}
          businessName={profile.business_name}
          onOpened={(row) => scroll.current?.show(row)}
        />
      </KeyboardSafeScrollView>
      <SendFooter
        mode={mode}
        alreadySent={props.alreadySent}
        canSend={props.canSend}
        canSave={canSave}
        sendLabel={sendButtonLabel({ choice: delivery.choice, isQuote, mode, amount })}
        recipient={props.recipient}
        delivery={delivery}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  step: { flex: 1 },
  content: { gap: Spacing.md, padding: Spacing.md, paddingBottom: Spacing.xs },
  work: { gap: Spacing.sm },
});
