import { t, type TextKey } from '@/i18n/messages';
import { getCurrencySymbol, getTaxConfig } from '@/i18n/tax';
import { isAllowedLimit } from '../../../supabase/functions/_shared/billing/autopayLimit';
import { isLikelyEmail } from '../form/contactText';
import type { ClientValues } from '../form/values';
import type { SavedClient } from '../types';
import { readLimit, readTaxRate } from './record';

const MOST_TAX_PERCENT = 30;

export interface ClientFormProblem {
  /** Below a field, or as the form's banner. */
  place: 'nameError' | 'emailError' | 'ccEmailError' | 'taxRateError' | 'saveError';
  message: string;
  /** For the log. */
  reason?: string;
}

const problem = (place: ClientFormProblem['place'], key: TextKey, reason?: string): ClientFormProblem => ({
  place,
  message: t(key),
  reason,
});

export function findProblem(
  values: ClientValues,
  stored: SavedClient | null,
  country: string | null,
): ClientFormProblem | null {
  if (!values.name.trim()) return problem('nameError', 'clientForm.nameRequired', 'missing_name');
  if (!isLikelyEmail(values.email)) return problem('emailError', 'clientForm.invalidEmail', 'invalid_email');
  if (!isLikelyEmail(values.ccEmail))
    return problem('ccEmailError', 'clientForm.invalidCcEmail', 'invalid_cc_email');
  if (!isLikelyEmail(values.invoiceEmail)) return problem('saveError', 'clientForm.invalidEmail');

  const limit = readLimit(values.autopayLimit);
  if (limit === null && typeof stored?.autopay_limit === 'number')
    return problem('saveError', 'phase5.limitCannotClear');
  if (limit !== null && !isAllowedLimit(limit)) {
    return { place: 'saveError', message: t('client.invalidLimit', { symbol: getCurrencySymbol(country) }) };
  }

  const rate = readTaxRate(values.clientTaxRate);
  // A rate of 0 stands for the country's own rate. Only where that is 0 too does it make a client tax-exempt.
  const isExempt = rate === 0 && getTaxConfig(country).taxRate === 0;
  if (rate !== null && !isExempt && !(rate > 0 && rate <= MOST_TAX_PERCENT)) {
    return problem('taxRateError', 'clientForm.invalidTaxRate', 'invalid_tax_rate');
  }
  return null;
}
