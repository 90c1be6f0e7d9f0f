import type { PostgrestSingleResponse, Session } from '@supabase/supabase-js';
import type { BackendClient } from '@/core/backend/state';
import type { Row } from '@/core/database';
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

export const readJob = (sender: Sender, column: 'id' | 'recurrence_source_id', value: string) =>
  sender.ask(
    sender.client.from('jobs').select('*').eq(column, value).eq('user_id', sender.businessId).maybeSingle(),
  );

/** What became of a sent change, with the row as far as it is known. Errors are thrown instead. */
export type Sent =
  /** The row has the change, so later changes of the job build on it. */
  | {
      result: 'saved';
      row: Partial<Row<'jobs'>>;
      /** Nobody else had changed the row since the member saw it. */
      wasAsKnown?: boolean;
      /**
       * Others had changed the row before this change was saved. A later change by the member gets the row's new
       * version only if its `seen` still matches the row.
       */
      wasChanged?: boolean;
      movedFrom?: string | null;
    }
  | {
      /**
       * "over": nothing is left to send, but later changes can't build on it. "conflict": the row has changed since, is
       * gone, or must not change any more, so the change is usually dropped and its member told.
       */
      result: 'over' | 'conflict';
      /** Null when it is gone. */
      row?: Partial<Row<'jobs'>> | null;
    };

/** The change is saved, but a follow-up step has failed. */
export class FollowUpFailed extends Error {
  readonly row: Partial<Row<'jobs'>>;
  /** The failed step runs only on this phone: the backend has refused nothing. */
  readonly isOnPhone: boolean;

  constructor(cause: unknown, row: Partial<Row<'jobs'>>, isOnPhone = false) {
    super('', { cause });
    this.row = row;
    this.isOnPhone = isOnPhone;
  }
}
