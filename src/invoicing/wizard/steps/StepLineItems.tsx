/*
 * Draws the step where the lines of an invoice or quote are edited, with an offered visit above
 * the editor and a footer that leads to the review. The step holds no state of its own: `lines`
 * come in, edits go out through `setLines`, and the caller decides `canProceed`. That flag
 * disables the button and also goes to `linesHint`, which supplies the text about what is wrong.
 * The visit's two actions go straight to the caller, so `selected` changes only with new props.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import type { Row } from '@/core/database';
import { amountWithCents } from '@/core/money';
import { shortDay } from '@/i18n/dates';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import type { LineItem } from '../../lines/lineItems';
import { LineItemsBuilder } from '../../lines/LineItemsBuilder';
import { SelectableWorkCard } from '../../lines/SelectableWorkCard';
import type { ServicePreset } from '../../lines/ServiceSelector';
import { linesHint } from './linesHint';
import { StepFooter } from './StepFooter';

/** A visit that a new invoice may be for. */
export interface VisitOffer {
  /**
   * Just the columns that the card shows. It has a fallback for each of them.
   */
  visit: Pick<Row<'jobs'>, 'scheduled_date' | 'service_type' | 'price'>;
  selected: boolean;
  /** Other finished visits stay to be invoiced, even if their work is typed into this invoice. */
  leavesVisits: boolean;
  /**
   * Takes no lines, unlike the action of the same name in the modal's `VisitMatch`. Code that
   * passes such a match on to this step has to supply the lines itself.
   */
  onUse: () => void;
  onDismiss: () => void;
}

interface Props {
  lines: readonly LineItem[];
  setLines: (lines: LineItem[]) => void;
  presets: readonly ServicePreset[];
  canProceed: boolean;
  isQuote?: boolean;
  currencySymbol: string;
  byQuantity?: boolean | null;
  visitMatch?: VisitOffer | null;
  onNext: () => void;
}

export function StepLineItems(props: Props) {
  // `isQuote` changes nothing in the layout. It is only handed to `linesHint`, so that the hint
  // can take quotes into account.
  const { lines, canProceed, isQuote = false, currencySymbol, visitMatch } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);

  return (
    <View style={styles.step}>
      <KeyboardSafeScrollView contentContainerStyle={styles.content}>
        <Text style={styles.subtitle}>
          {t('invoiceWizard.lineItemsSubtitle', { action: t('quickAdd.addLineItem') })}
        </Text>
        {visitMatch ? <OfferedVisit {...visitMatch} currencySymbol={currencySymbol} /> : null}
        <LineItemsBuilder
          lines={lines}
          onChange={props.setLines}
          presets={props.presets}
          byQuantity={props.byQuantity}
          currencySymbol={currencySymbol}
        />
      </KeyboardSafeScrollView>
      <StepFooter problem={linesHint(lines, isQuote, canProceed)}>
        <Button
          label={t('invoiceWizard.reviewButton')}
          icon="arrow-forward"
          disabled={!canProceed}
          onPress={() => props.onNext()}
          style={styles.next}
        />
      </StepFooter>
    </View>
  );
}

/**
 * Shows the visit as a card to choose, with a link to refuse it. `offer` collects what is left of
 * the props: the two flags and the two actions. The actions are wrapped in arrow functions, so
 * they are called without the press event.
 */
function OfferedVisit({ visit, currencySymbol, ...offer }: VisitOffer & { currencySymbol: string }) {
  const styles = useThemedStyles(makeStyles);
  // Without a date the title is empty, and `shortDay` isn't called. A missing service gives an
  // empty detail in the same way, and a missing price is shown as an amount of 0.
  const { scheduled_date } = visit;
  return (
    <View>
      <Text role="heading" style={styles.question}>
        {t('invoiceWizard.isThisTheOne')}
      </Text>
      <SelectableWorkCard
        icon="calendar-outline"
        title={scheduled_date ? shortDay(scheduled_date) : ''}
        detail={visit.service_type ?? ''}
        amount={amountWithCents(visit.price ?? 0, currencySymbol)}
        selected={offer.selected}
        actionLabel={t('invoiceWizard.useThisVisit')}
        showActionWhenSelected
        onPress={() => offer.onUse()}
      />
      <LinkButton
        label={t('invoiceWizard.notThisVisit')}
        onPress={() => offer.onDismiss()}
        style={styles.dismiss}
      />
      {offer.leavesVisits ? (
        <Text style={styles.subtitle}>
          {t('invoiceWizard.otherVisitsStay', {
            toInvoice: t('invoices.toInvoice'),
            wontInvoice: t('invoices.holdWont'),
          })}
        </Text>
      ) : null}
    </View>
  );
}

/**
 * `step` fills the height its parent gives, which leaves the footer in place while the content
 * scrolls. `flexGrow: 1` on `content` lets a short list fill the scroll view without limiting a
 * long one.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: { flex: 1 },
    content: { flexGrow: 1, gap: Spacing.md, padding: Spacing.md },
    subtitle: textStyles(colors).hint,
    question: { ...textStyles(colors).label, marginBottom: Spacing.sm },
    dismiss: { alignSelf: 'flex-start' },
    next: { minHeight: 52, marginTop: Spacing.xs },
  });
