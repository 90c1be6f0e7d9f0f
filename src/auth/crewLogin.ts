/*
 * Signs a crew member in with two requests to one region: the `crew-login` function answers with
 * an email address, and a password sign-in with that address yields the session. The candidate
 * regions are asked in turn, and the session found is adopted together with its region's config.
 * Failures of either step travel as exceptions to `signInAsCrew`, which logs them and picks the
 * text for the user.
 */
import { FunctionsFetchError, type Session } from '@supabase/supabase-js';
import { adoptRegionalSession, buildRegionalClient } from '@/core/backend/client';
import { getRegion, NotStoredError, type BackendClient, RegionUnavailableError } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { FunctionError, functionRefusalOf, replyOf, withTimeout } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { friendlyAuthError, signInFailureText } from './authErrors';
import { AUTH_MS, regionsToTry } from './emailSignIn';
import { keepEmail } from './keptEmails';

// Members of a team know the business's address, their name and a password. The backend turns these into
// the address that they sign in with.

const REFUSALS = new Map<string, TextKey>([
  ['business_not_found', 'auth.crewErrBusinessNotFound'],
  ['worker_not_found', 'auth.crewErrWorkerNotFound'],
  ['deactivated', 'auth.crewErrDeactivated'],
  ['wrong_password', 'auth.crewErrWrongPassword'],
  ['missing_fields', 'auth.crewErrMissingFields'],
  ['invalid_name', 'auth.crewErrInvalidName'],
  ['rate_limited', 'auth.tooManyAttempts'],
  ['crew_limit_reached', 'auth.crewErrRateLimited'],
  ['auth_unavailable', 'auth.crewErrGeneric'],
  ['auth_user_not_found', 'auth.crewErrAccountProblem'],
  ['internal_error', 'auth.crewErrGeneric'],
]);

/** Null for a code that we don't know. */
function crewLoginError(code: string | undefined, name: string): string | null {
  const key = REFUSALS.get(code ?? '');
  return key ? t(key, { name }) : null;
}

interface CrewLogin {
  businessEmail: string;
  name: string;
  password: string;
}

/** Returns what to tell the member, or null when signed in. */
export async function signInAsCrew(typed: CrewLogin): Promise<string | null> {
  // The password stays as typed, since blanks may belong to it. A name of blanks alone becomes
  // empty and counts as missing.
  const login = { ...typed, businessEmail: typed.businessEmail.trim(), name: typed.name.trim() };
  if (!login.businessEmail || !login.name || !login.password) return t('auth.fillAll');
  // Kept before the attempt, so the form can be filled next time even if this sign-in fails. A
  // storage failure is swallowed there and doesn't stop the sign-in.
  await keepEmail('business', login.businessEmail);
  try {
    const { config, session } = await findSession(login);
    // Must be compared before the session is adopted, because `getRegion` then gives the new
    // region and a switch would go unnoticed.
    const isSwitched = config.region !== getRegion();
    await adoptRegionalSession(config, session);
    logger.logEvent('login_success', { method: 'crew', region_switched: isSwitched });
    return null;
  } catch (failure) {
    const refusal = functionRefusalOf(failure);
    const message = failure instanceof Error ? failure.message : '';
    const reason = refusal?.code || message || 'unknown';
    logger.logEvent('login_fail', { method: 'crew', reason: reason.slice(0, 100) });
    if (failure instanceof RegionUnavailableError || failure instanceof NotStoredError) {
      return signInFailureText(failure);
    }
    // The library's own message isn't meant for users.
    if (failure instanceof FunctionsFetchError) return t('common.connectionRetry');
    // Our own text for the code comes first, then the message that the function sent, then a
    // general text. A code missing from `REFUSALS` thus still shows the function's message, if it
    // has one.
    if (failure instanceof FunctionError) {
      return crewLoginError(refusal?.code, login.name) || refusal?.message || t('auth.connectionBody');
    }
    return friendlyAuthError(message || t('auth.couldNotAuthenticateCrew'));
  }
}

async function findSession({ businessEmail, name, password }: CrewLogin) {
  const body = { businessEmail, crewUsername: name, password };
  const { configs } = await regionsToTry(businessEmail);
  // Thrown as it is when there are no regions to try. Otherwise the failure of the last region
  // asked replaces it.
  let failure: unknown = new RegionUnavailableError();
  for (const config of configs) {
    const client = buildRegionalClient(config);
    let reply: unknown;
    try {
      reply = await replyOf(client.functions.invoke('crew-login', { body }), AUTH_MS);
    } catch (error) {
      failure = error;
      // Only a region that doesn't know the business passes the search on. If AU answers
      // `wrong_password`, the business is there, and asking US too could replace that answer with
      // `business_not_found`.
      if (functionRefusalOf(error)?.code === 'business_not_found') continue;
      break;
    }
    // Stands outside the `try`, so a failed password sign-in goes straight to the caller and no
    // other region is asked. `Object` lets even a null reply be read; the missing address is then
    // refused in `signIn`.
    return { config, session: await signIn(client, Object(reply).email, password) };
  }
  throw failure;
}

async function signIn({ auth }: BackendClient, email: unknown, password: string): Promise<Session> {
  if (typeof email !== 'string' || !email) throw new Error('Invalid response from server');
  const { data, error } = await withTimeout(auth.signInWithPassword({ email, password }), AUTH_MS);
  if (error) throw error;
  if (!data.session) throw new RegionUnavailableError();
  return data.session;
}
