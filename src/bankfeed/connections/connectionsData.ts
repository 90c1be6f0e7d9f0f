import { z } from 'zod';
import { getCachedUserId, onAuthCachesCleared } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import type { BankConnection } from '../../../supabase/functions/_shared/bank/types';
import { isAuBankFeeds } from '@/app/bankFeedRegion';
import { BANK_MS, type BankFeedFailure, call, failed } from './bankFeedCall';
import { clearPendingLink, clearEndedLink, readPendingLink } from './pendingLink';

// The business's linked bank accounts. Nothing here throws.

const RECONCILE_EVERY_MS = 60_000;

const text = z.string().nullable().catch(null);
const count = z.number().catch(0);

const Connections = z.object({
  connections: z.array(
    z.object({
      id: z.string(),
      status: z.enum(['active', 'inactive', 'disconnected']),
      institution_name: text,
      display_name: text,
      last4: text,
      balance_current_cents: z.number().nullable().catch(null),
      last_synced_at: text,
      sync_error: text,
      history_note: z.enum(['empty', 'waiting']).nullable().catch(null),
      created_at: z.string().catch(''),
      disconnected_at: text,
      livemode: z.boolean().catch(true),
    }),
  ),
}) satisfies z.ZodType<{ connections: BankConnection[] }>;

const connectionsIn = (answer: unknown): BankConnection[] | null =>
  Connections.safeParse(answer).data?.connections ?? null;

export async function listBankConnections(): Promise<BankConnection[] | null> {
  return connectionsIn((await call({ action: 'list' })).data);
}

const Imported = Connections.extend({ added: count });

/**
 * Reads the backend's answer after it has linked or synced accounts: the accounts, and how many transactions are new.
 * Null after a failure.
 */
export const importedIn = (answer: unknown) => Imported.safeParse(answer).data ?? null;

/** With these codes, linking the bank has failed for good. */
const LINK_ENDED = ['bank_feed_link_expired', 'invalid_action', 'owner_required', 'bank_feeds_au_only'];
export const endsLink = (code: string | null): boolean => LINK_ENDED.includes(code ?? '');

interface Reconciling {
  userId: string | null;
  result: Promise<BankConnection[] | null>;
}

let lastReconcile: { userId: string | null; at: number } | null = null;
let reconciling: Reconciling | null = null;

/** Makes the next `reconcileBankConnections` ask the banks, even if another call has just ended or is running. */
export function resetReconcileThrottle(): void {
  lastReconcile = null;
  reconciling = null;
}

onAuthCachesCleared(() => {
  resetReconcileThrottle();
  void clearPendingLink();
});

/**
 * Finishes linking a bank if the app was closed meanwhile, and has the backend ask the banks for changes. Returns the
 * accounts, or null after a failure. Without `force`, the banks aren't asked within a minute of their last answer.
 */
export async function reconcileBankConnections({ force = false } = {}): Promise<BankConnection[] | null> {
  const userId = getCachedUserId();
  const isRecent = lastReconcile?.userId === userId && Date.now() - lastReconcile.at < RECONCILE_EVERY_MS;
  if (isRecent && !force) return unlessLeft(userId, await listBankConnections());
  if (reconciling?.userId === userId) return reconciling.result;

  const run: Reconciling = { userId, result: reconcile(userId) };
  reconciling = run;
  const connections = await run.result;
  if (reconciling === run) reconciling = null;
  return connections;
}

/** Null if another user has signed in meanwhile, who must not see these banks. */
const unlessLeft = <Answer>(userId: string | null, answer: Answer): Answer | null =>
  getCachedUserId() === userId ? answer : null;

async function reconcile(userId: string | null): Promise<BankConnection[] | null> {
  const pending = await readPendingLink(userId);
  if (pending && isAuBankFeeds()) await resumeLink(pending, userId);
  if (getCachedUserId() !== userId) return null;

  const usLink = isAuBankFeeds() ? null : pending;
  const { data, code } = await call({ action: 'reconcile', ...(usLink && { session_id: usLink }) });
  if (getCachedUserId() !== userId) return null;
  if (!data) return code === 'invalid_action' ? unlessLeft(userId, await listBankConnections()) : null;

  if (data.reconciled !== false) {
    lastReconcile = { userId, at: Date.now() };
    if (usLink) await clearEndedLink(usLink, userId);
  }
  const repaired = count.parse(data.repaired);
  if (repaired > 0) logger.logEvent('bank_link_reconciled', { repaired });
  return unlessLeft(userId, connectionsIn(data));
}

async function resumeLink(sessionId: string, userId: string | null): Promise<void> {
  const { data, code } = await call({ action: 'complete', session_id: sessionId }, BANK_MS);
  if (data?.waiting === true) return; // the bank has yet to confirm it
  if (data || endsLink(code)) await clearEndedLink(sessionId, userId);
  if (data) logger.logEvent('bank_link_done', { resumed: true, added: count.parse(data.added) });
}

const REFRESHES = ['requested', 'unconfirmed', 'already_today', 'busy', 'failed'] as const;
/** The outcome of asking the banks for new data. */
export type BankRefresh = (typeof REFRESHES)[number];

type BankSyncResult =
  | { ok: true; connections: BankConnection[]; added: number; refresh?: BankRefresh }
  | BankFeedFailure;

/** Imports the new lines of one account, or of all. With `refresh`, the banks are asked for new data first. */
export async function syncBankConnections(id?: string, refresh = false): Promise<BankSyncResult> {
  const asked = isAuBankFeeds() ? { refresh } : { balance: refresh };
  const body = { action: 'sync', ...asked, ...(id && { connection_id: id }) };
  const { data, code } = await call(body, BANK_MS);
  const imported = importedIn(data);
  if (!imported) return failed(code);
  const answered = REFRESHES.find((known) => known === data?.refresh);
  return { ok: true, ...imported, ...(answered && { refresh: answered }) };
}

export async function disconnectBank(id: string): Promise<boolean> {
  const { data } = await call({ action: 'disconnect', connection_id: id });
  return data?.ok === true;
}

/** Unlinks the banks before an Australian account is deleted. "retry": some may still be linked. */
export async function closeAuBankFeeds(): Promise<'done' | 'retry'> {
  if (!isAuBankFeeds()) return 'done';
  const { data, code } = await call({ action: 'close_account' });
  // These codes don't stop the deletion. "not_signed_in": an earlier try may have deleted the account.
  const hasNone = ['owner_required', 'bank_feeds_au_only', 'invalid_action', 'not_signed_in'].includes(
    code ?? '',
  );
  return data?.success === true || hasNone ? 'done' : 'retry';
}
