import type { PostgrestSingleResponse, Session } from '@supabase/supabase-js';
import type { BackendClient } from '@/core/backend/state';
import { dataOf, withTimeout } from '@/core/net';

const CALL_MS = 20_000;
export const SESSION_CALL_MS = 8000;

/** Sends the changes that one member has made in one business, always with that member's own session. */
export interface Sender {
  client: BackendClient;
  userId: string;
  businessId: string;
  checkSignIn: () => Promise<boolean>;
  /** Makes a call of `client` with the session that `checkSignIn` found. Returns its data or throws, like `dataOf`. */
  ask: <T>(query: PromiseLike<PostgrestSingleResponse<T>>) => Promise<T>;
}

export const readSession = async (client: BackendClient): Promise<Session | null> =>
  (await withTimeout(client.auth.getSession(), SESSION_CALL_MS)).data.session;

export function createSender(client: BackendClient, userId: string, businessId: string): Sender {
  let token = '';
  return {
    client,
    userId,
    businessId,
    async checkSignIn() {
      const session = await readSession(client).catch(() => null);
      token = session?.access_token ?? '';
      return session?.user.id === userId;
    },
    ask(query) {
      // The client would take the session that is stored when the request leaves: by then another member may
      // have signed in on this phone.
      (query as unknown as { setHeader(name: string, value: string): void }).setHeader(
        'Authorization',
        `Bearer ${token}`,
      );
      return dataOf(query, CALL_MS);
    },
  };
}
