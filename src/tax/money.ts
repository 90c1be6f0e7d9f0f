/** An amount without its currency: "40", but "12.50". */
export function moneyText(amount: unknown): string {
  const number = typeof amount === 'number' || typeof amount === 'string' ? Number(amount) : 0;
  if (!Number.isFinite(number)) return '0';
  return Number.isInteger(number) ? String(number) : number.toFixed(2);
}
