import type { EmailOtpType, User } from '@supabase/supabase-js';
import { pageAt } from '@/app/navigation/pageAddress';
import { confirmDialog } from '@/core/dialogs';
import { adoptRegionalSession, buildRegionalClient } from '@/core/backend/client';
import { bundledConfig, getClient, getRegion, REGIONS } from '@/core/backend/state';
import { isOfflineFailure, withTimeout } from '@/core/net';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import { AUTH_MS } from './emailSignIn';

/** A link from a mail of the sign-in service. It opens our web site, on phones too. */
export interface MailedLink {
  token_hash: string;
  type: EmailOtpType;
}

/** The link by which the page was opened. It stays in the address until it is used, so that a reload loses nothing. */
export function mailedLink(): MailedLink | null {
  const query = sitePage.address()?.searchParams;
  const token_hash = query?.get('token_hash');
  const type = query?.get('type');
  return token_hash && type ? { token_hash, type: type as EmailOtpType } : null;
}

/**
 * Removes the used link from the address, so that a reload or Back doesn't open it again. A stranger can choose where a
 * mailed link leads, so only pages of the app are accepted.
 */
export function leaveMailedLink(): void {
  const address = sitePage.address();
  const wanted = address?.searchParams.get('to')?.replace(/^https?:\/\/[^/]*/, '');
  if (address) sitePage.rename(pageAt(wanted) ?? address.pathname);
}

export interface FollowedLink {
  isForNewPassword: boolean;
  /** The address of the user whom the link has signed in, if nobody was signed in before. */
  newcomer?: string;
}

/**
 * Signs in by a link. Asks before it switches to another account, as a stranger may have sent the link to make the user
 * work in the stranger's account. Returns null for a used or expired link. After other failures it throws, and the link
 * may still work.
 */
export async function followMailedLink(link: MailedLink): Promise<FollowedLink | null> {
  const current = await currentUser();
  const opened = await openLink(link);
  if (!opened) return null;
  const { config, session } = opened;
  if (current && current.id !== session.user.id && !(await askToSwitch(current, session.user)))
    return { isForNewPassword: false };
  // The phone stores one session for each region. Without this sign-out, the old region's session would stay, and could
  // later sign `current` in again.
  if (current && config.region !== getRegion()) await getClient().auth.signOut({ scope: 'local' });
  await adoptRegionalSession(config, session);
  return {
    isForNewPassword: link.type === 'recovery' || link.type === 'invite',
    newcomer: current ? undefined : session.user.email,
  };
}

/** Tries all regions, as the link doesn't name one. The wrong regions answer as if the link had been used. */
async function openLink(link: MailedLink) {
  const attempts = REGIONS.map(async (region) => {
    const config = bundledConfig(region);
    const { data, error } = await withTimeout(buildRegionalClient(config).auth.verifyOtp(link), AUTH_MS);
    if (!data.session) throw error ?? new Error('No session');
    return { config, session: data.session };
  });
  try {
    return await Promise.any(attempts);
  } catch (failure) {
    const refusals = (failure as AggregateError).errors as { code?: string }[];
    const other = refusals.find(({ code }) => code !== 'otp_expired');
    if (other) throw other;
    return null;
  }
}

async function currentUser(): Promise<User | undefined> {
  const { data, error } = await withTimeout(getClient().auth.getSession(), AUTH_MS);
  // Without a network, the client doesn't return an expired session, although somebody is signed in.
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
