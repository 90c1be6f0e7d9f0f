/*
 * Turns a request for the processor's views into a state that the screen can switch on.
 * `loadConnect` finds the SDK, fetches an account session and builds an instance from its keys. A
 * failure of the last two steps is given a reason by `reasonOf`, logged, and returned as an
 * `error` state. `idle` and `loading` are never returned from here: `useConnectInstance` sets them
 * around the call.
 */
import { Colors } from '@/app/ui/theme';
import { logger } from '@/core/logging/logger';
import { FunctionError, messageOf } from '@/core/net';
import { getLanguage } from '@/i18n/messages';
import { findCardKit } from '@/platform/cardKit';
import type { CardKit, ConnectInstance } from '@/platform/cardKit/types';
import type { AccountPlatform } from '../../../supabase/functions/_shared/cards/accountWire';
import { fetchAccountSession } from './accountData';

/** "needs_support": the account is being moved to the US platform, and trying again won't help. */
export type UnavailableReason =
  | 'sdk_missing'
  | 'not_configured'
  | 'needs_support'
  | 'session_failed'
  | 'load_error';

export interface ReadyConnect {
  kind: 'ready';
  sdk: CardKit;
  instance: ConnectInstance;
  platform: AccountPlatform;
}

export type ConnectInstanceState =
  | { kind: 'idle' | 'loading' }
  | ReadyConnect
  | { kind: 'error'; reason: UnavailableReason };

/** Prepares the processor's views of the business's account, on a new session. Never throws. */
export async function loadConnect(): Promise<ConnectInstanceState> {
  const sdk = findCardKit();
  if (!sdk) return { kind: 'error', reason: 'sdk_missing' };
  try {
    const session = await fetchAccountSession();
    // The processor takes each secret only once.
    const unused = [session.client_secret];
    const instance = sdk.createInstance({
      publishableKey: session.publishable_key,
      // The first call gets the secret fetched above. `pop` then leaves the array empty, so each
      // later call fetches a new session for its secret.
      fetchClientSecret: async () => unused.pop() ?? (await fetchAccountSession()).client_secret,
      locale: getLanguage(),
      appearance: { variables: { colorPrimary: Colors.black } },
    });
    return { kind: 'ready', sdk, instance, platform: session.platform };
  } catch (failure) {
    const reason = reasonOf(failure);
    logger.logEvent('stripe_embedded_unavailable', {
      reason,
      message: (messageOf(failure) || 'unknown').slice(0, 100),
    });
    return { kind: 'error', reason };
  }
}

/**
 * Only a `FunctionError` has a code to go by. Anything else, such as a reply without the keys or a
 * throw from `createInstance`, ends as `session_failed`.
 */
function reasonOf(failure: unknown): UnavailableReason {
  const code = failure instanceof FunctionError ? failure.code : '';
  if (code === 'us_platform_unavailable') return 'needs_support';
  return code === 'not_configured' ? code : 'session_failed';
}
