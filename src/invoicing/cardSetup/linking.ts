import { LINKING_COUNTRIES } from '../../../supabase/functions/_shared/cards/accountWire';

/** Whether to offer linking an account that the owner has at the processor already. */
export function canLinkExistingStripe(
  country?: string | null,
  platform?: string | null,
  onboarded = false,
): boolean {
  if (platform === 'us' && onboarded) return false;
  return LINKING_COUNTRIES.includes((country ?? '').trim().toUpperCase());
}
