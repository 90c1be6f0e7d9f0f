/** Any figure as money, to the cent: what is no plain number counts as 0. */
export function round2Money(value: unknown): number {
  const cents = Math.round(Number(value) * 100);
  return Number.isFinite(cents) ? cents / 100 || 0 : 0;
}

/** A figure as people and older rows write it: "$1,250.50" is 1250.5, "n/a" is 0. */
export function readNumber(value: unknown): number {
  if (typeof value === 'number') return Number.isFinite(value) ? value : 0;
  const digits = typeof value === 'string' ? value.replace(/[^0-9.-]/g, '') : '';
  return Number(/^-?(\d+\.?\d*|\.\d+)/.exec(digits)?.[0] ?? 0);
}

/** A figure as typed, with a point for its decimals: some phones' keypads have only a comma. */
export const withDecimalPoint = (typed: string): string => typed.replace(/,(?=\d{1,2}$)/, '.');

/** A price or quantity as typed. It can't be below 0, and what can't be read is 0. */
export const readTyped = (typed: string): number =>
  Number(withDecimalPoint(typed).replace(/[^0-9.]/g, '')) || 0;
