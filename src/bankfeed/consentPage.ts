import { settings } from '@/core/settings';

/**
 * Whether an address is of the page on which owners let us read their bank account. One that came with an answer of
 * the backend is checked before it is opened.
 */
export function isConsentPage(address: unknown): address is string {
  const origin = settings.bankConsentOrigin();
  return typeof address === 'string' && !!origin && address.startsWith(`${origin}/`);
}
