import { t } from '@/i18n/messages';
import { isMeaningful, type LineItem, sumLines } from '../../lines/lineItems';
import { canReviewLines } from '../entry';

/** What the lines still lack, or null. An invoice of 0 gets a hint even when it may go on to the review. */
export function linesHint(lines: readonly LineItem[], isQuote: boolean, canProceed: boolean): string | null {
  if (!isQuote && lines.length > 0 && sumLines(lines) <= 0) return t('invoiceWizard.addDescriptionPriceHint');
  if (canProceed) return null;
  const index = lines.findIndex((line) => isMeaningful(line) && !canReviewLines([line], isQuote));
  return index < 0 ? null : t('invoiceWizard.lineNeedsDescAndPrice', { n: index + 1 });
}
