import type { Session, User } from '@supabase/supabase-js';
import { type lookupRegion, signupRegionForDevice } from '@/core/backend/resolver';
import { NotStoredError, type Region, type BackendClient, type RegionConfig } from '@/core/backend/state';
import type { PageOutcome } from '@/platform/externalPage/types';
import { regionForCountry } from '../../supabase/functions/_shared/regions';
import { saveAppleToken } from './appleSignIn';

// Signs in with an account of Google or Apple. We learn the user's address only after a region has signed them in, and
// made an account if the address was new. Only then can we ask to which region the address belongs.

const OAUTH_REDIRECT = 'tavrel://auth-callback';
const FRESH_ACCOUNT_MS = 120_000;

/**
 * Marks an account that a sign-in has made in a region that may be the wrong one. Without the mark, a later sign-in
 * could open this empty account, even if the user has a business in another region.
 */
export const REGION_UNDECIDED = 'region_undecided';

export type OAuthProvider = 'google' | 'apple';

export interface OAuthSignInDeps {
  /** The country whose region is tried first. */
  deviceCountry(): string;
  now?(): number;
  buildClient(config: RegionConfig): BackendClient;
  openAuth(url: string, redirect: string): Promise<PageOutcome>;
  lookupRegion: typeof lookupRegion;
  registerRegion(email: string, country: string): Promise<RegionConfig | null>;
  adopt(config: RegionConfig, session: Session): Promise<void>;
  dropSession(client: BackendClient): Promise<void>;
}

export type OAuthSignInResult =
  | { kind: 'signed_in'; region: Region; /** The account is new. */ isNew: boolean }
  | { kind: 'failed'; reason: string }
  | { kind: 'cancelled' };

const MOST_PASSES = 2;

/** Never throws. */
export async function signInWithOAuthProvider(
  provider: OAuthProvider,
  ops: OAuthSignInDeps,
): Promise<OAuthSignInResult> {
  try {
    const country = ops.deviceCountry();
    let config = signupRegionForDevice(country);
    for (let pass = 0; pass < MOST_PASSES; pass++) {
      const client = ops.buildClient(config);
      const session = await authorize(client, provider, ops);
      if (session === 'cancelled') return { kind: 'cancelled' };
      const isFresh = isFreshAccount(session.user, ops.now?.() ?? signInTime(session.user));
      const place = await findPlace(session.user, isFresh, config, country, ops);
      if (!place) {
        await ops.dropSession(client);
        return { kind: 'failed', reason: 'resolver_unavailable' };
      }
      if (!isFresh || place.config.region === config.region) {
        await ops.adopt(config, session);
        // The sign-in doesn't wait for the token to be stored.
        if (provider === 'apple') void saveAppleToken(client, session);
        return { kind: 'signed_in', region: config.region, isNew: place.isNew };
      }
      await ops.dropSession(client);
      config = place.config;
    }
    return { kind: 'failed', reason: 'region_mismatch' };
  } catch (error) {
    if (error instanceof NotStoredError) return { kind: 'failed', reason: 'not_stored' };
    return { kind: 'failed', reason: error instanceof Error ? error.message.slice(0, 120) : 'unknown' };
  }
}

/** The user's region. If the lookup fails, returns undefined if `isFresh`, else `current`. */
async function findPlace(
  user: User,
  isFresh: boolean,
  current: RegionConfig,
  deviceCountry: string,
  ops: OAuthSignInDeps,
): Promise<{ config: RegionConfig; isNew: boolean } | undefined> {
  const email = user.email?.trim().toLowerCase();
  if (!email) return { config: current, isNew: false };
  const known = await ops.lookupRegion(email);
  if (known.status === 'unavailable') return isFresh ? undefined : { config: current, isNew: false };
  if (known.status === 'mapped') return { config: known.config, isNew: false };
  const registered = await ops.registerRegion(email, countryForRegion(current.region, deviceCountry));
  return { config: registered ?? current, isNew: isFresh };
}

/** Lets the user sign in on the provider's page. */
export async function authorize(
  client: BackendClient,
  provider: OAuthProvider,
  { openAuth }: Pick<OAuthSignInDeps, 'openAuth'>,
): Promise<Session | 'cancelled'> {
  const options = {
    redirectTo: OAUTH_REDIRECT,
    skipBrowserRedirect: true,
    // Otherwise a user who is signed in to one Google account couldn't choose another.
    queryParams: provider === 'google' ? { prompt: 'select_account' } : undefined,
  };
  const start = await client.auth.signInWithOAuth({ provider, options });
  if (start.error || !start.data.url) throw new Error(start.error?.message || 'no_authorize_url');

  const page = await openAuth(start.data.url, OAUTH_REDIRECT);
  if (page.type !== 'success' || !page.url) return 'cancelled';
  if (!page.url.startsWith(OAUTH_REDIRECT)) throw new Error('bad_return_url');
  const { code, error: refusal } = parseOAuthReturn(page.url);
  if (refusal) throw new Error(refusal);
  if (!code) throw new Error('no_code');

  const { data, error } = await client.auth.exchangeCodeForSession(code);
  if (error || !data.session) throw new Error(error?.message || 'no_session');
  return data.session;
}

export interface OAuthReturn {
  code?: string;
  accessToken?: string;
  refreshToken?: string;
  error?: string;
}

/** Reads the query and the hash of a return address. */
export function parseOAuthReturn(url: string): OAuthReturn {
  const given = new Map(
    url
      .replace(/^[^?#]*/, '')
      .split(/[?#&]/)
      .filter((piece) => piece.indexOf('=') > 0)
      .map((piece) => {
        const end = piece.indexOf('=');
        return [piece.slice(0, end), decoded(piece.slice(end + 1))];
      }),
  );
  return {
    code: given.get('code'),
    accessToken: given.get('access_token'),
    refreshToken: given.get('refresh_token'),
    error: given.get('error_description') || given.get('error'),
  };
}

function decoded(value: string): string {
  try {
    return decodeURIComponent(value.replaceAll('+', ' '));
  } catch {
    return value;
  }
}

/** Whether this sign-in has probably made the account, or the account's region is still undecided. */
export function isFreshAccount(user: Pick<User, 'created_at' | 'user_metadata'>, now: number): boolean {
  if (user.user_metadata?.[REGION_UNDECIDED] === true) return true;
  return now - Date.parse(user.created_at) < FRESH_ACCOUNT_MS;
}

/** The service's time of the sign-in, as the phone's clock may be wrong. */
export const signInTime = ({ last_sign_in_at }: User): number =>
  last_sign_in_at ? Date.parse(last_sign_in_at) : Date.now();

const HOME_COUNTRIES = { US: 'US', AU: 'AU', UK: 'GB' };

/** The country to register a new address with. */
export const countryForRegion = (region: Region, deviceCountry: string): string =>
  regionForCountry(deviceCountry) === region ? deviceCountry : HOME_COUNTRIES[region];
