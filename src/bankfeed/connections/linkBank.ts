import { getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { withTimeout } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { findCardKit } from '@/platform/cardKit';
import { externalPage } from '@/platform/externalPage';
import type { PageOutcome } from '@/platform/externalPage/types';
import { sitePage } from '@/platform/sitePage';
import { BANK_RETURN_LINK, type BankConnection } from '../../../supabase/functions/_shared/bank/types';
import { isConsentPage } from '../consentPage';
import { isAuBankFeeds } from '@/app/bankFeedRegion';
import { BANK_MS, type BankFeedFailure, call, failed } from './bankFeedCall';
import { endsLink, importedIn, reconcileBankConnections, resetReconcileThrottle } from './connectionsData';
import { clearPendingLink, keepPendingLink } from './pendingLink';

const VISIT_MS = 30 * 60_000;

export type BankLinkResult =
  /** `added` counts the lines that were imported so far. */
  { ok: true; connections: BankConnection[]; added: number } | (BankFeedFailure & { canceled?: true });

const CANCELED = { ...failed('canceled'), canceled: true } as const;

/**
 * Whether this build can link a bank. Every build can link Australian banks, in the browser that the sign-in uses.
 * American banks need the card processor's native sheet, or on the web a page that only `local/` has.
 */
export const bankLinkCapable = (): boolean =>
  isAuBankFeeds() || findCardKit() !== null || sitePage.address() !== null;

/** Lets the owner link a bank, or link a broken one again. `before` is the list that they saw. Never throws. */
export async function linkBank({
  before,
}: { before?: BankConnection[] | null } = {}): Promise<BankLinkResult> {
  if (!bankLinkCapable()) return failed('needs_new_build');
  externalPage.prepare();
  try {
    return await (isAuBankFeeds() ? linkAuBank(before) : linkUsBank(before));
  } finally {
    externalPage.close();
  }
}

type Before = BankConnection[] | null | undefined;

async function linkAuBank(before: Before): Promise<BankLinkResult> {
  const provider = 'fiskil';
  logger.logEvent('bank_link_start', { provider });
  const { data: begun, code } = await call({ action: 'session' });
  if (!begun) return failed(code);
  const { auth_url, session_id } = begun;
  if (!isConsentPage(auth_url) || typeof session_id !== 'string' || !session_id) return failed(null);
  await keepPendingLink(session_id, getCachedUserId());

  let returned: ReturnType<typeof fiskilReturn> = 'unknown';
  try {
    returned = await visit(auth_url);
  } catch {
    logger.logEvent('bank_link_failed', { provider, code: 'browser_no_answer' });
  }
  if (returned === 'cancel') {
    await clearPendingLink();
    logger.logEvent('bank_link_canceled', { provider });
    return CANCELED;
  }

  const completed = await complete(session_id);
  if (!completed.imported) {
    if (!endsLink(completed.code)) return findLinked(before, completed.code);
    await clearPendingLink();
    return failed(completed.code);
  }
  const { imported, isWaiting } = completed;
  if (!isWaiting) await clearPendingLink();
  // The owner may have closed the page before linking a bank. Then the list has no new one.
  if (returned === 'unknown' && !hasNewActiveBank(before, imported.connections)) {
    logger.logEvent('bank_link_canceled', { provider, closed: true });
    return CANCELED;
  }
  return done(imported, { provider });
}

async function linkUsBank(before: Before): Promise<BankLinkResult> {
  logger.logEvent('bank_link_start');
  const { data: begun, code } = await call({ action: 'session' });
  if (!begun) return failed(code);
  const { publishable_key: publishableKey, client_secret: secret, auth_url: page } = begun;
  if (typeof publishableKey !== 'string' || !publishableKey) return failed('bank_feeds_not_configured');
  if (typeof secret !== 'string') return failed(null);
  const kit = findCardKit();
  if (!kit && !isConsentPage(page)) return failed('needs_new_build');
  const begunId = typeof begun.session_id === 'string' ? begun.session_id : sessionIdFromClientSecret(secret);
  if (begunId) await keepPendingLink(begunId, getCachedUserId());

  let sheet: { sessionId?: string | null; error?: { code: string } };
  try {
    if (kit) {
      await kit.configure({ publishableKey, merchantIdentifier: buildSettings.walletMerchantId() });
      sheet = await withTimeout(kit.presentBankSheet(secret), VISIT_MS);
    } else {
      const hasAgreed = (await visit(page as string)) === 'success';
      sheet = hasAgreed ? { sessionId: begunId } : { error: { code: 'Canceled' } };
    }
  } catch {
    logger.logEvent('bank_link_failed', { code: 'sheet_no_answer' });
    return failed(null);
  }
  if (sheet.error) {
    const isCanceled = sheet.error.code === 'Canceled';
    logger.logEvent(isCanceled ? 'bank_link_canceled' : 'bank_link_failed', { code: sheet.error.code });
    return isCanceled ? CANCELED : failed(sheet.error.code);
  }
  if (!sheet.sessionId) return failed(null);

  const completed = await complete(sheet.sessionId);
  if (!completed.imported) {
    const isLost = completed.code !== 'session_not_yours';
    return isLost ? findLinked(before, completed.code) : failed(completed.code);
  }
  await clearPendingLink();
  return done(completed.imported);
}

const visit = async (page: string) =>
  fiskilReturn(await withTimeout(externalPage.open(page, BANK_RETURN_LINK), VISIT_MS));

async function complete(sessionId: string) {
  const { data, code } = await call({ action: 'complete', session_id: sessionId }, BANK_MS);
  return { imported: importedIn(data), isWaiting: data?.waiting === true, code };
}

/** Looks for the new bank after a failure, as the bank may have been linked all the same. */
async function findLinked(before: Before, code: string | null): Promise<BankLinkResult> {
  resetReconcileThrottle(); // a running reconcile may not know the new bank
  const connections = await reconcileBankConnections({ force: true });
  const isLinked = connections && hasNewActiveBank(before, connections);
  return isLinked ? { ok: true, connections, added: 0 } : failed(code);
}

function done(
  { connections, added }: { connections: BankConnection[]; added: number },
  provider?: { provider: string },
): BankLinkResult {
  logger.logEvent('bank_link_done', { ...provider, accounts: connections.filter(isActive).length, added });
  return { ok: true, connections, added };
}

const isActive = ({ status }: BankConnection) => status === 'active';

export function hasNewActiveBank(before: Before, after: BankConnection[]): boolean {
  const known = before?.filter(isActive).map(({ id }) => id) ?? [];
  return after.some((connection) => isActive(connection) && !known.includes(connection.id));
}

const sessionIdFromClientSecret = (secret?: string | null): string | null =>
  /^(fcsess_.*?)_secret_/.exec(secret ?? '')?.[1] ?? null;

/** How the owner left the bank's page. "unknown": they closed it, or it returned neither "success" nor "cancel". */
export function fiskilReturn({ type, url }: PageOutcome): 'success' | 'cancel' | 'unknown' {
  const result = type === 'success' && /[?&]result=([A-Za-z_]+)/.exec(url ?? '')?.[1]?.toLowerCase();
  return result === 'success' || result === 'cancel' ? result : 'unknown';
}
