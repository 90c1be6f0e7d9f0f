import { withDecimalPoint } from '@/core/money';

/** Reads "12.5 an hour" as 12.5. Some keypads have only a decimal comma. */
export function readRate(typed: string): number | null {
  const rate = Number.parseFloat(withDecimalPoint(typed.trim()).replaceAll(',', ''));
  return Number.isFinite(rate) ? rate : null;
}
