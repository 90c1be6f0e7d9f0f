import { toastError } from '@/core/dialogs';
import { adoptRegionalSession, buildRegionalClient } from '@/core/backend/client';
import { bundledConfig, REGIONS } from '@/core/backend/state';
import { isOfflineFailure, withTimeout } from '@/core/net';
import { t } from '@/i18n/messages';
import { takeMailedLink } from '@/platform/mailedLink';
import { AUTH_MS } from './emailSignIn';
import { parseOAuthReturn } from './oauth';

/**
 * Signs in who opened the page by a link that we mailed: to confirm an address or to set a new password.
 * Answers whether it is for a new password. It never fails.
 */
export async function followMailedLink(): Promise<boolean> {
  const link = takeMailedLink();
  if (!link) return false;
  try {
    const { accessToken = '', refreshToken = '' } = parseOAuthReturn(link);
    await signIn({ access_token: accessToken, refresh_token: refreshToken });
    return /[#&]type=recovery\b/.test(link);
  } catch (failure) {
    const reasons: unknown[] = failure instanceof AggregateError ? failure.errors : [failure];
    toastError(t(reasons.some(isOfflineFailure) ? 'auth.connectionBody' : 'auth.linkExpired'));
    return false;
  }
}

/** The link doesn't say which region sent it, and only that one knows its session. */
async function signIn(tokens: { access_token: string; refresh_token: string }): Promise<void> {
  const attempts = REGIONS.map(async (region) => {
    const config = bundledConfig(region);
    const { data, error } = await withTimeout(buildRegionalClient(config).auth.setSession(tokens), AUTH_MS);
    if (!data.session) throw error ?? new Error('No session');
    return { config, session: data.session };
  });
  const { config, session } = await Promise.any(attempts);
  await adoptRegionalSession(config, session);
}
