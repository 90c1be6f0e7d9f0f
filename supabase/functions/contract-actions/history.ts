import { Refusal } from '../_shared/answer.ts';
import type { ContractRecords } from '../_shared/contractRecords.ts';
import type { HandoffRequest } from '../_shared/contracts/wire.ts';
import type { MailContext } from '../_shared/mail/clientMail.ts';

interface ContractEvent {
  kind: 'handoff' | 'notification_failed' | 'notification_skipped';
  channel: 'sms' | 'share' | 'email';
  detail: { purpose: HandoffRequest['purpose']; outcome?: HandoffRequest['outcome'] };
}

/**
 * Adds an entry to the contract's history. If it says that a member has texted or shared the invitation, the database
 * also marks the contract as sent.
 */
export async function addEvent(
  { server }: MailContext,
  contract_id: string,
  event: ContractEvent,
): Promise<void> {
  await server
    .from('contract_events')
    .insert({ contract_id, ...event })
    .throwOnError();
}

export async function addHandoff(
  post: MailContext,
  { contract }: ContractRecords,
  { channel, purpose, outcome }: HandoffRequest,
): Promise<{ success: true }> {
  if (contract.status === 'draft') throw new Refusal('not_sendable');
  await addEvent(post, contract.id, { kind: 'handoff', channel, detail: { purpose, outcome } });
  return { success: true };
}
