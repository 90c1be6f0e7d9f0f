// How the app and the functions round, so that both arrive at the same cent.

/** To the nearest cent, a tie upwards. What is no plain number counts as 0. */
export function toCents(amount: unknown): number {
  const cents = Math.round(Number(amount) * 100);
  return Number.isFinite(cents) ? cents || 0 : 0;
}

export const fromCents = (cents: number): number => cents / 100;

/** Any figure as money, to the cent. */
export const round2Money = (amount: unknown): number => fromCents(toCents(amount));

/** "40.00". Rounded first: `toFixed` alone writes 2.67 for 2.675, which is charged as 2.68. */
export const twoDecimals = (amount: unknown): string => round2Money(amount).toFixed(2);
