import type { PayoutAnswer, PayoutRequest } from '../_shared/cards/accountWire.ts';
import type { Server } from '../_shared/clients.ts';

// Each request is stored before the processor is asked. While a request has no answer, its money may have moved.

export interface StoredRequest {
  user_id: string;
  request_id: string;
  answer: PayoutAnswer | null;
  created_at: string;
}

const kind = 'payout';
const requests = (server: Server) => server.from('request_answers');
/** With `created_at`, as the same id may have been released and claimed again. */
const keyOf = ({ user_id, request_id, created_at }: StoredRequest) => ({
  user_id,
  kind,
  request_id,
  created_at,
});

export async function storedRequest(
  server: Server,
  user_id: string,
  request_id: string,
): Promise<StoredRequest | null> {
  return (await requests(server).select().match({ user_id, kind, request_id }).maybeSingle().throwOnError())
    .data;
}

export async function unansweredRequest(server: Server, user_id: string): Promise<StoredRequest | null> {
  return (
    await requests(server).select().match({ user_id, kind }).is('answer', null).maybeSingle().throwOnError()
  ).data;
}

/** Null while this request or another one is under way. */
export async function claimRequest(
  server: Server,
  user_id: string,
  { requestId, ...request }: PayoutRequest,
): Promise<StoredRequest | null> {
  const { data, error } = await requests(server)
    .insert({ user_id, kind, request_id: requestId, request })
    .select()
    .single();
  if (error && error.code !== '23505') throw error;
  return data;
}

export async function storeAnswer(server: Server, claim: StoredRequest, answer: PayoutAnswer): Promise<void> {
  await requests(server).update({ answer }).match(keyOf(claim)).throwOnError();
}

export async function releaseRequest(server: Server, claim: StoredRequest): Promise<void> {
  await requests(server).delete().match(keyOf(claim)).is('answer', null).throwOnError();
}
