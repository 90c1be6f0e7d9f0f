import { z } from 'zod';
import { bodyOf, type Handler, Refusal } from '../answer.ts';
import { serverClient, signedInCaller } from '../clients.ts';
import { limit } from '../limits.ts';
import { membershipsOf } from '../staff.ts';
import { applyFeedAnswer, FEED_ACTIONS, FeedAnswer } from './applyFeedAnswer.ts';
import { matchLines } from './feedMatch.ts';
import { hasPaidInvoice } from './feedState.ts';
import {
  type BankContext,
  fetchBankContext,
  connectionsOf,
  ensureHolder,
  holderOf,
  importLines,
  refreshAccounts,
} from './importBanks.ts';
import { type BankCountry, bankServiceFor } from './importService.ts';
import { prepaidVisitsOf } from './invoiceFacts.ts';
import { liveFeedOf } from './liveFeed.ts';
import type { BankConnection, BankLinkStart, LiveFeed } from './types.ts';

/** The app may wait only 15 s. Lines that the banks' service hasn't sent after 9 s are imported in the background. */
const SERVICE_MS = 9000;
const SESSION_MS = 24 * 3_600_000;

const Body = z.looseObject({
  action: z.string(),
  session_id: z.string().max(200).optional(),
  connection_id: z.guid().optional(),
  refresh: z.boolean().optional(),
  balance: z.boolean().optional(),
});
type Body = z.output<typeof Body>;

type Action = (banks: BankContext, body: Body) => Promise<object>;

/** The bank feed of a country's businesses. Only the owner reaches it. */
export const bankFeedHandler =
  (country: BankCountry): Handler =>
  async (request, env) => {
    const server = serverClient(env);
    const userId = await signedInCaller(request, server);
    const reach = { server, env, deadline: AbortSignal.timeout(SERVICE_MS) };
    const [memberships, banks, body] = await Promise.all([
      membershipsOf(server, userId),
      fetchBankContext(reach, userId, country),
      bodyOf(request, Body),
    ]);
    if (!memberships.some(({ business_id }) => business_id === userId)) throw new Refusal('owner_required');
    if (country === 'AU' && banks.owner.country !== 'AU') throw new Refusal('bank_feeds_au_only');
    const act = Object.hasOwn(ACTIONS, body.action) ? ACTIONS[body.action] : undefined;
    if (!act) throw new Refusal('invalid_action');
    return Response.json({ success: true, ...(await act(banks, body)) });
  };

const ACTIONS: Record<string, Action> = {
  list: async (banks) => ({ connections: await listOf(banks) }),
  session,
  complete,
  reconcile,
  sync,
  disconnect,
  close_account: closeAccount,
  feed,
  ...Object.fromEntries(
    FEED_ACTIONS.map((action): [string, Action] => [
      action,
      async (banks, body) => {
        const { success, data } = FeedAnswer.safeParse(body);
        if (!success) throw new Refusal('bank_feed_not_found');
        await applyFeedAnswer(banks, action, data);
        return answeredFeed(banks, action === 'confirm' ? data.transaction_id : null);
      },
    ]),
  ),
};

/** Leaves out the columns that only the server needs. */
async function listOf(banks: BankContext): Promise<BankConnection[]> {
  return (await connectionsOf(banks)).map((connection) => ({
    id: connection.id,
    status: connection.status,
    institution_name: connection.institution_name,
    display_name: connection.display_name,
    last4: connection.last4,
    balance_current_cents: connection.balance_current_cents,
    last_synced_at: connection.last_synced_at,
    sync_error: connection.sync_error,
    history_note: connection.history_note,
    created_at: connection.created_at,
    disconnected_at: connection.disconnected_at,
    livemode: connection.livemode,
  }));
}

async function session(banks: BankContext): Promise<BankLinkStart> {
  const { server, owner } = banks;
  await limit(server, { kind: 'bank_link', subject: owner.id, most: 20, minutes: 60 });
  const service = bankServiceFor(banks.country, banks);
  const begun = await service.startLink(await ensureHolder(banks, service));
  const row = { id: begun.session_id, user_id: owner.id, member_id: owner.id };
  await server.from('bank_link_sessions').insert(row).throwOnError();
  return begun;
}

async function complete(banks: BankContext, { session_id = '' }: Body): Promise<object> {
  const { server, owner } = banks;
  const sessions = () => server.from('bank_link_sessions');
  const read = sessions().select('created_at, completed_at').match({ id: session_id, user_id: owner.id });
  const { data: begun } = await read.maybeSingle().throwOnError();
  if (!begun) throw new Refusal('session_not_yours');
  if (begun.completed_at) return { connections: await listOf(banks), added: 0 };
  if (Date.now() - Date.parse(begun.created_at) > SESSION_MS) throw new Refusal('bank_feed_link_expired');

  const service = bankServiceFor(banks.country, banks);
  const holder = (await holderOf(banks))!;
  const hasAgreed = !service.hasAgreedSince || (await service.hasAgreedSince(holder, begun.created_at));
  if (hasAgreed) await refreshAccounts(banks, service, holder);
  const connections = await listOf(banks);
  // The service may report the consent a little before the accounts.
  if (!hasAgreed || !connections.some(({ status }) => status === 'active'))
    return { connections, added: 0, waiting: true };
  const added = await importLines(banks, holder);
  await matchLines(banks, true);
  await sessions().update({ completed_at: new Date().toISOString() }).eq('id', session_id).throwOnError();
  return { connections: await listOf(banks), added };
}

/** Updates accounts that were linked or lost their access without the app noticing. */
async function reconcile(banks: BankContext): Promise<object> {
  const holder = await holderOf(banks);
  if (!holder) return { reconciled: true, repaired: 0, connections: await listOf(banks) };
  try {
    const repaired = await refreshAccounts(banks, bankServiceFor(banks.country, banks), holder);
    if (repaired) {
      await importLines(banks, holder);
      await matchLines(banks, true);
    }
    return { reconciled: true, repaired, connections: await listOf(banks) };
  } catch (error) {
    console.error(`The banks could not be asked: ${(error as Error).message}`);
    return { reconciled: false, repaired: 0, connections: await listOf(banks) };
  }
}

async function sync(banks: BankContext, { connection_id, refresh, balance }: Body): Promise<object> {
  const holder = await holderOf(banks);
  if (!holder) return { connections: await listOf(banks), added: 0 };
  const service = bankServiceFor(banks.country, banks);
  const linked = (await connectionsOf(banks)).filter(({ status }) => status === 'active');
  const asked = linked.filter(({ id }) => !connection_id || id === connection_id);
  const refreshed =
    (refresh || balance) &&
    asked.length > 0 &&
    (await service.askBank(
      holder,
      asked.map(({ account_ref }) => account_ref),
    ));
  await refreshAccounts(banks, service, holder);
  const added = await importLines(banks, holder, connection_id);
  await matchLines(banks, true);
  return { connections: await listOf(banks), added, ...(refreshed && { refresh: refreshed }) };
}

async function disconnect(banks: BankContext, { connection_id }: Body): Promise<object> {
  const connections = await connectionsOf(banks);
  const connection = connections.find(({ id }) => id === connection_id);
  if (!connection) throw new Refusal('bank_feed_connection_not_found');
  if (connection.status !== 'disconnected') await endConnection(banks, connection, connections);
  return { ok: true };
}

async function closeAccount(banks: BankContext): Promise<object> {
  const connections = await connectionsOf(banks);
  // One after the other, so that each call knows which accounts are still connected. The owner's consent at the bank is
  // ended together with the last account that it covers.
  for (const connection of connections)
    if (connection.status !== 'disconnected') await endConnection(banks, connection, connections);
  return {};
}

async function endConnection(
  banks: BankContext,
  connection: Awaited<ReturnType<typeof connectionsOf>>[number],
  all: (typeof connection)[],
): Promise<void> {
  const others = all.filter(({ id, status }) => id !== connection.id && status !== 'disconnected');
  // Asks the bank first: if that fails, the owner still sees the account and can try again.
  await bankServiceFor(banks.country, banks).disconnect(
    connection,
    others.map(({ consent_ref }) => consent_ref),
  );
  await banks.server.rpc('disconnect_bank', { p_connection_id: connection.id }).throwOnError();
  connection.status = 'disconnected';
}

async function feed(banks: BankContext): Promise<LiveFeed> {
  const answer = liveFeedOf(banks, await matchLines(banks, false));
  if (answer.autoUnseen) {
    const lines = banks.server.from('bank_feed_transactions').update({ seen: true });
    await lines
      .match({ user_id: banks.owner.id, match_action: 'auto_confirmed', seen: false })
      .throwOnError();
  }
  return answer;
}

async function answeredFeed(banks: BankContext, confirmedId: string | null): Promise<LiveFeed> {
  const state = await matchLines(banks, false);
  const confirmed = state.lines.find(({ id }) => id === confirmedId);
  const lacksClient =
    confirmed &&
    hasPaidInvoice(confirmed) &&
    confirmed.invoice_ids.some((id) => {
      const invoice = state.invoices.get(id);
      return invoice && !invoice.client_id && prepaidVisitsOf(invoice.items) > 0;
    });
  return { ...liveFeedOf(banks, state), ...(lacksClient && { warning: 'prepaid' as const }) };
}
