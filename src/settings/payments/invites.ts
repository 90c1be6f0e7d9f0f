import { requestSetupEmail, requestSetupLink } from '@/clients/autopayData';
import { getBusinessToday } from '@/core/businessDay';
import { confirmDialog, longToast, toast } from '@/core/dialogs';
import { getCachedUserId } from '@/core/identity';
import { t, tPlural } from '@/i18n/messages';
import type { Invitee } from './invitesData';

const MOST_NAMES = 5;

/** The day on which each client was last invited. Cleared once all invites were sent. */
const reachedOn = new Map<string, string>();

/**
 * The AutoPay links whose e-mails failed, by client id. A second try sends the same link, as the server makes no new
 * one for ten minutes.
 */
const unsentLinks = new Map<string, string>();

/** Invites clients after a confirmation. If some invites have failed today, only these are offered again. */
export async function offerInvites(everybody: Invitee[], autoPayLimit: number): Promise<void> {
  if (!everybody.length) return toast(t('settings.autopayAllSetBody'));
  const missed = everybody.filter(({ id }) => reachedOn.get(id) !== getBusinessToday());
  const clients = missed.length ? missed : everybody;
  const isSure = await confirmDialog({
    title: t('settings.autopaySendInvitesTitle'),
    message: tPlural('settings.autopaySendInvitesBody', clients.length),
    confirmText: t('settings.autopaySendAll'),
  });
  if (isSure) sendAutopaySetupLinks(clients, autoPayLimit);
}

/** E-mails each client a link to set up AutoPay. Returns at once, and later tells the owner which clients got none. */
export function sendAutopaySetupLinks(clients: Invitee[], autoPayLimit: number): void {
  if (!clients.length) return;
  toast(tPlural('settings.autopaySendingBody', clients.length));
  void sendOneByOne(clients, autoPayLimit);
}

async function sendOneByOne(clients: Invitee[], autoPayLimit: number): Promise<void> {
  const userId = getCachedUserId();
  const failed: string[] = [];
  for (const { id, name } of clients) {
    const isSent = await sendLink(id, autoPayLimit).catch(() => false);
    // The member has signed out meanwhile.
    if (getCachedUserId() !== userId) return;
    if (isSent) reachedOn.set(id, getBusinessToday());
    else failed.push(name || t('dayClosure.unknown'));
  }
  if (!failed.length) return reachedOn.clear();
  const names = failed.slice(0, MOST_NAMES).join(', ') + (failed.length > MOST_NAMES ? '…' : '');
  const sent = tPlural('settings.autopaySentCount', clients.length - failed.length);
  longToast(tPlural('settings.autopayFailedSummary', failed.length, { sent, names }), 'error');
}

async function sendLink(clientId: string, autoPayLimit: number): Promise<boolean> {
  const { url = unsentLinks.get(clientId) } = await requestSetupLink({ clientId, autoPayLimit });
  if (!url) return false;
  unsentLinks.set(clientId, url);
  await requestSetupEmail({ clientId, setupUrl: url });
  unsentLinks.delete(clientId);
  return true;
}
