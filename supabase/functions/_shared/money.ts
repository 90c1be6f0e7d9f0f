// How the app and the functions round, so that both arrive at the same cent.

/** Rounds to the nearest cent. What `Number` can't read counts as 0. */
export function toCents(amount: unknown): number {
  const cents = Math.round(Number(amount) * 100);
  return Number.isFinite(cents) ? cents || 0 : 0;
}

export const fromCents = (cents: number): number => cents / 100;

export const round2Money = (amount: unknown): number => fromCents(toCents(amount));

/** "40.00". Rounded first: `toFixed` alone writes 2.67 for 2.675, which is charged as 2.68. */
export const twoDecimals = (amount: unknown): string => round2Money(amount).toFixed(2);

/** A figure as people and older rows write it: "$1,250.50" is 1250.5, "n/a" is 0. */
export function readNumber(value: unknown): number {
  if (typeof value === 'number') return Number.isFinite(value) ? value : 0;
  const digits = typeof value === 'string' ? value.replace(/[^0-9.-]/g, '') : '';
  return Number(/^-?(\d+\.?\d*|\.\d+)/.exec(digits)?.[0] ?? 0);
}
