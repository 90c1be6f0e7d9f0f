import type { User } from '@supabase/supabase-js';
import { confirmDialog, toast, toastError } from '@/core/dialogs';
import { adoptRegionalSession, buildRegionalClient } from '@/core/backend/client';
import { bundledConfig, getClient, getRegion, NotStoredError, REGIONS } from '@/core/backend/state';
import { isOfflineFailure, withTimeout } from '@/core/net';
import { t } from '@/i18n/messages';
import { takeMailedLink } from '@/platform/mailedLink';
import { raisedAuthError } from './authErrors';
import { AUTH_MS } from './emailSignIn';
import { parseOAuthReturn } from './oauth';

/**
 * Signs in who opened the page by a link that we mailed: to confirm an address or to set a new password. The link may
 * be a stranger's, made to have the user work in the stranger's account: so it never changes accounts in silence.
 * Answers whether it is for a new password. It never fails.
 */
export async function followMailedLink(): Promise<boolean> {
  const link = takeMailedLink();
  if (!link) return false;
  try {
    const { accessToken = '', refreshToken = '' } = parseOAuthReturn(link);
    const isSignedIn = await signIn({ access_token: accessToken, refresh_token: refreshToken });
    return isSignedIn && /[#&]type=recovery\b/.test(link);
  } catch (failure) {
    const reasons: unknown[] = failure instanceof AggregateError ? failure.errors : [failure];
    const isOurs = failure instanceof NotStoredError || reasons.some(isOfflineFailure);
    toastError(isOurs ? raisedAuthError(failure) : t('auth.linkExpired'));
    return false;
  }
}

/**
 * Answers whether the user is now signed in by the link. It doesn't say which region sent it, and only that one knows
 * its session.
 */
async function signIn(tokens: { access_token: string; refresh_token: string }): Promise<boolean> {
  const attempts = REGIONS.map(async (region) => {
    const config = bundledConfig(region);
    const { data, error } = await withTimeout(buildRegionalClient(config).auth.setSession(tokens), AUTH_MS);
    if (!data.session) throw error ?? new Error('No session');
    return { config, session: data.session };
  });
  const { config, session } = await Promise.any(attempts);
  const current = await currentUser();
  if (current && current.id !== session.user.id && !(await askToSwitch(current, session.user))) return false;
  // Each region keeps its own session: who later joins in the first one would be let in as its last user.
  if (current && config.region !== getRegion()) await getClient().auth.signOut({ scope: 'local' });
  await adoptRegionalSession(config, session);
  if (!current) toast(t('auth.signedInAs', { email: session.user.email ?? '' }));
  return true;
}

async function currentUser(): Promise<User | undefined> {
  const { data, error } = await withTimeout(getClient().auth.getSession(), AUTH_MS);
  // An old session that can't be renewed without a network is still somebody's.
  if (isOfflineFailure(error)) throw error;
  return data.session?.user;
}

const askToSwitch = (current: User, next: User): Promise<boolean> =>
  confirmDialog({
    title: t('auth.switchAccountTitle'),
    message: t('auth.switchAccountBody', { current: current.email ?? '', next: next.email ?? '' }),
    confirmText: t('auth.switchAccount'),
    cancelText: t('auth.staySignedIn'),
  });
