import type { ProfileForm } from '../types';

const LEAST = 50;
const MOST = 10_000;

/** Takes digits and one decimal point. */
export function typedLimit(text: string): string {
  const [whole, ...decimals] = text.replace(/[^\d.]/g, '').split('.');
  return decimals.length ? `${whole}.${decimals.join('')}` : whole!;
}

/** What the field shows once its owner has left it. An empty one stays so, and counts as the usual limit. */
export function boundedLimit(typed: string): string {
  if (!typed) return typed;
  const limit = Number.parseFloat(typed);
  if (limit > MOST) return String(MOST);
  return limit >= LEAST ? typed : String(LEAST);
}

export const autopayLimitOf = ({ default_autopay_limit }: ProfileForm): number =>
  Number(boundedLimit(default_autopay_limit)) || 200;
