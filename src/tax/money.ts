/** An amount as rows bring it: a number, or a text that begins with one. Anything else is 0. */
export function money(amount: unknown): number {
  const number = typeof amount === 'string' ? Number.parseFloat(amount) : amount;
  return typeof number === 'number' && Number.isFinite(number) ? number : 0;
}

/** An amount without its currency: "40", but "12.50". */
export function moneyText(amount: unknown): string {
  const number = money(amount);
  return Number.isInteger(number) ? String(number) : number.toFixed(2);
}
