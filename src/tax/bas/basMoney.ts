import { amountWithCents, wholeAmount } from '@/core/money';

// The amounts of Australia's activity statement

const signed = (write: (amount: number, symbol: string) => string) => (amount: number) =>
  (amount < 0 ? '-' : '') + write(Math.abs(amount), '$');

/** "$1,234", and "-$12" below 0 */
export const wholeDollars = signed(wholeAmount);

/** "$1,234.50" */
export const exactDollars = signed(amountWithCents);
