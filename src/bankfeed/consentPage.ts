import { buildSettings } from '@/core/buildSettings';

/**
 * Whether a web address belongs to the site on which owners let us read their bank account. Addresses from the backend
 * are checked before they are opened.
 */
export function isConsentPage(address: unknown): address is string {
  const origin = buildSettings.bankConsentOrigin();
  return typeof address === 'string' && !!origin && address.startsWith(`${origin}/`);
}
