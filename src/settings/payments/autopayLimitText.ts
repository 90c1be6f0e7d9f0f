import { withDecimalPoint } from '@/core/money';
import { AUTOPAY_LIMIT, isAllowedLimit } from '../../../supabase/functions/_shared/billing/autopayLimit';
import type { ProfileForm } from '../types';

const { usual, least, most } = AUTOPAY_LIMIT;

/** Keeps digits, one decimal point, and commas, as some keypads have no point. */
export function typedLimit(text: string): string {
  const [whole, ...decimals] = text.replace(/[^\d.,]/g, '').split('.');
  return decimals.length ? `${whole}.${decimals.join('')}` : whole!;
}

const withoutCommas = (typed: string): string => withDecimalPoint(typed).replaceAll(',', '');

/** Brings the typed limit into the allowed range. An empty field stays empty, and counts as the usual limit. */
export function boundedLimit(typed: string): string {
  if (!typed) return typed;
  const text = withoutCommas(typed);
  const limit = Number.parseFloat(text);
  if (limit > most) return String(most);
  return limit >= least ? text : String(least);
}

export const autopayLimitOf = ({ default_autopay_limit }: ProfileForm): number =>
  Number(boundedLimit(default_autopay_limit)) || usual;

/**
 * The limit that the autosave stores. A number outside the range may be half typed, so the usual limit is stored.
 */
export function limitToSave(typed: string): number {
  const limit = Number(withoutCommas(typed));
  return isAllowedLimit(limit) ? limit : usual;
}
