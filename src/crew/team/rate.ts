import { withDecimalPoint } from '@/core/money';

/** The figure at the start of "12.5 an hour"; null when there is none. Some keypads have only a comma. */
export function readRate(typed: string): number | null {
  const rate = Number.parseFloat(withDecimalPoint(typed.trim()).replaceAll(',', ''));
  return Number.isFinite(rate) ? rate : null;
}
