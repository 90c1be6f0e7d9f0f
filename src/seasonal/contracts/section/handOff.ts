import type { SavedClient } from '@/clients/types';
import { confirmDialog, toast, toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { openSMS } from '@/messaging/handOff';
import { shareText } from '@/platform/share';
import { addresseeOf, billingEmailOf } from '../../../../supabase/functions/_shared/documents/records';
import { contractInviteText } from '../../../../supabase/functions/_shared/contracts/messages';
import type { ContractChannel, HandoffRequest } from '../../../../supabase/functions/_shared/contracts/wire';
import { recordHandoff, type SendOutcome } from '../contractActions';
import type { Contract } from '../contractRow';

// Sends texts about a contract to the client through the phone's own apps.

export interface Recipient {
  /** Each text is empty if the client has none. */
  name: string;
  phone: string;
  email: string;
}

export const recipientOf = (client: SavedClient): Recipient => ({
  name: addresseeOf(client),
  phone: client.phone?.trim() ?? '',
  email: billingEmailOf(client),
});

/** The name for messages to the user. */
export const nameInSentence = ({ name }: Recipient): string => name || t('contracts.theClient');

/** The first arguments of `contractInviteText` and the like. */
export const languageAndNames = ({ terms }: Contract, { name }: Recipient) =>
  [terms?.language, name, terms?.business?.name] as const;

/** Opens the message in another app, and records the outcome. */
export async function handOff(
  contract: Contract,
  recipient: Recipient,
  purpose: HandoffRequest['purpose'],
  channel: HandoffRequest['channel'],
  text: string,
): Promise<void> {
  const report = (via: typeof channel, outcome: HandoffRequest['outcome']) =>
    recordHandoff(contract.id, purpose, via, outcome);

  if (channel === 'sms' && recipient.phone) {
    await openSMS(recipient.phone, text);
    void report('sms', 'opened');
    if (purpose === 'invite' && (await askWhetherItWent(recipient))) await report('sms', 'confirmed');
    return;
  }
  const outcome = await shareText(text).catch(() => 'dismissed' as const);
  if (outcome === 'copied') toast(t('common.copied'));
  if (outcome === 'dismissed' && purpose === 'invite') toast(t('contracts.shareDismissed'));
  await report('share', outcome === 'dismissed' ? outcome : 'shared');
}

const askWhetherItWent = (recipient: Recipient): Promise<boolean> =>
  confirmDialog({
    title: t('contracts.didTextGoTitle', { name: nameInSentence(recipient) }),
    message: t('contracts.didTextGoBody'),
    confirmText: t('contracts.didTextGoYes'),
    cancelText: t('contracts.didTextGoNo'),
  });

/** Tells the user what became of the contract's e-mail. If chosen, opens a text message or the share sheet. */
export async function finishSending(
  contract: Contract,
  recipient: Recipient,
  channel: ContractChannel,
  { url, email }: SendOutcome,
): Promise<void> {
  if (email === 'sent') toast(t('contracts.sentEmail', { name: nameInSentence(recipient) }));
  if (email === 'queued') toast(t('contracts.emailQueued'));
  if (email === 'attention') toastError(t('contracts.emailNeedsAttention'));
  if (email === 'unknown') toast(t('contracts.emailStatusUnknown'));

  const text = contractInviteText(...languageAndNames(contract, recipient), url);
  if (channel === 'share') await handOff(contract, recipient, 'invite', 'share', text);
  else if (channel !== 'email' && recipient.phone) await handOff(contract, recipient, 'invite', 'sms', text);
}
