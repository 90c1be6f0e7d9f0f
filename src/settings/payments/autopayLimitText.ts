import { withDecimalPoint } from '@/core/money';
import type { ProfileForm } from '../types';

const LEAST = 50;
const MOST = 10_000;
const USUAL = 200;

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
  if (limit > MOST) return String(MOST);
  return limit >= LEAST ? text : String(LEAST);
}

export const autopayLimitOf = ({ default_autopay_limit }: ProfileForm): number =>
  Number(boundedLimit(default_autopay_limit)) || USUAL;

/**
 * The limit that the autosave stores. A number outside the range may be half typed, so the usual limit is stored.
 */
export function limitToSave(typed: string): number {
  const limit = Number(withoutCommas(typed));
  return limit >= LEAST && limit <= MOST ? limit : USUAL;
}
