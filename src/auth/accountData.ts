import { getClient } from '@/core/backend/state';
import { withTimeout } from '@/core/net';
import { AUTH_MS } from './emailSignIn';

export async function saveReferralCode(code: string): Promise<void> {
  if (!code) return;
  try {
    await getClient().auth.updateUser({ data: { referral_code: code } });
  } catch {
    // The account works without a referral code.
  }
}

export const savePassword = (password: string) =>
  withTimeout(getClient().auth.updateUser({ password, data: { needs_password_change: false } }), AUTH_MS);
