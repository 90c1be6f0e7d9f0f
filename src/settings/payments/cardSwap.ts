/*
 * Switches the business's clients between paying by card and paying from their bank.
 * `toggleCardSwap` checks the role, asks for confirmation, saves, and only then updates the
 * settings store and tells the owner. When switching on, it goes on to offer setup links to the
 * clients whose cards have stopped. A failure before or during the save is shown to the owner,
 * while one in the later offer is only logged, as the change itself stands.
 */
import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { fetchBusiness } from '@/core/business';
import { confirmDialog, toast, toastError } from '@/core/dialogs';
import { isOwner } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { dataOf, messageOf } from '@/core/net';
import { fetchSignedInUser } from '@/core/session';
import { t, tPlural } from '@/i18n/messages';
import { settingsStore } from '../screen/store';
import { autopayLimitOf } from './autopayLimitText';
import { sendAutopaySetupLinks } from './invites';
import { fetchInvitees } from './invitesData';

/** Has clients pay from their bank in place of a card, or lets them use cards again. */
export async function toggleCardSwap(on: boolean): Promise<void> {
  const store = settingsStore();
  try {
    const { id } = await fetchSignedInUser();
    if (!isOwner()) return toastError(t('settings.cardSwapOwnerOnly'));
    const client = getClient();
    // The count only serves the question for switching on, so switching off skips the request. If
    // it fails, nothing has been saved yet.
    const payingByCard = on ? await dataOf(client.rpc('card_swap_card_autopay_clients'), 10_000) : [];
    if (!(await confirmCardSwap(on, payingByCard.length))) return;

    const disconnected = await saveCardSwap(id, on);
    // Null means failure. An empty list is truthy and passes as a success without clients to
    // invite.
    if (!disconnected) return toastError(t('settings.cardSwapFailed'));
    store.noteSaved({ card_payments_disabled: on });
    logger.logEvent('card_swap_toggled', { on });
    toast(t(on ? 'settings.cardSwapDoneOn' : 'settings.cardSwapDoneOff'));
    if (disconnected.length) await offerSetupLinks(id, disconnected);
  } catch (failure) {
    toastError(t(isNotReady(failure) ? 'settings.cardSwapNotReady' : 'settings.cardSwapFailed'));
  }
}

/** The card processor doesn't let the business take PayTo yet. */
const isNotReady = (failure: unknown): boolean => messageOf(failure) === 'bank_debits_not_active';

/**
 * A count of 0 gets the general message in place of the plural one that names a number.
 */
const confirmCardSwap = (on: boolean, clients: number): Promise<boolean> =>
  confirmDialog(
    on
      ? {
          title: t('settings.cardSwapConfirmOnTitle'),
          message: clients
            ? tPlural('settings.cardSwapConfirmOnBodyClients', clients)
            : t('settings.cardSwapConfirmOnBody'),
          confirmText: t('settings.cardSwapConfirmOn'),
        }
      : {
          title: t('settings.cardSwapConfirmOffTitle'),
          message: t('settings.cardSwapConfirmOffBody'),
          confirmText: t('settings.cardSwapConfirmOff'),
        },
  );

/**
 * An answer of an unexpected shape becomes an empty list. Without this, `parse` would throw inside
 * the `try` of `saveCardSwap`, and a completed save would go through the recovery for failed
 * calls.
 */
const Swapped = z.object({ client_ids: z.array(z.string()) }).catch({ client_ids: [] });

/**
 * Returns the clients whose cards aren't charged any more, if the backend's answer names them. Null if the change may
 * not have been saved.
 */
async function saveCardSwap(userId: string, on: boolean): Promise<string[] | null> {
  const client = getClient();
  try {
    const answer = await dataOf(client.rpc('set_card_payments_disabled', { p_disabled: on }), 15_000);
    return on ? Swapped.parse(answer).client_ids : [];
  } catch (failure) {
    // This is a definite refusal, so there is no need to read the row. Rethrowing it lets
    // `toggleCardSwap` show the specific message.
    if (isNotReady(failure)) throw failure;
    // The answer may have been lost.
    const stored = await fetchBusiness(userId).catch(() => null);
    // If `on` is true and the row says true, the save counts as done, with no names known. A row
    // that says false, or a read that fails too, gives null.
    return stored?.card_payments_disabled === on ? [] : null;
  }
}

/** The cards are already swapped, so a failure here is only logged. */
async function offerSetupLinks(businessId: string, clientIds: string[]): Promise<void> {
  try {
    // Clients without an e-mail address drop out here, so the dialog can name a smaller number
    // than were swapped.
    const clients = await fetchInvitees(businessId, clientIds);
    const isWanted =
      clients.length > 0 &&
      (await confirmDialog({
        title: t('settings.cardSwapLinksTitle'),
        message: tPlural('settings.cardSwapLinksBody', clients.length),
        confirmText: tPlural('settings.cardSwapLinksConfirm', clients.length),
        cancelText: t('settings.cardSwapLinksLater'),
      }));
    // The limit is read after the dialog closes, so it reflects the form at that moment. Sending
    // runs in the background and reports its own failures.
    if (isWanted) sendAutopaySetupLinks(clients, autopayLimitOf(settingsStore().get().profile));
  } catch (failure) {
    logger.logError('card_swap_links_failed', undefined, messageOf(failure));
  }
}
