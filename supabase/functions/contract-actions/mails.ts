/*
 * Prepares a contract's e-mail and sends it. The two steps are apart because the caller must store
 * the mail together with the contract's change in between: if that change fails, nothing is sent.
 * The same mail object, with its id, goes to both.
 */
import { isRefusal, Refusal } from '../_shared/answer.ts';
import type { ContractMail, ContractRecords } from '../_shared/contractRecords.ts';
import { tidy, wordsIn } from '../_shared/contracts/text.ts';
import { billingEmailOf } from '../_shared/documents/records.ts';
import { limitMailsOf, type MailContext } from '../_shared/mail/clientMail.ts';
import type { MailOutcome } from '../_shared/mail/service.ts';
import { sendWaitingMail } from '../_shared/mail/waitingMail.ts';
import { addEvent } from './history.ts';

/** Null for a client without an e-mail address. */
export async function contractMailFor(
  { server }: MailContext,
  { contract, client }: ContractRecords,
  fingerprint: ContractMail['fingerprint'],
  body: string,
): Promise<ContractMail | null> {
  const recipient = billingEmailOf(client);
  // This comes before the limit is checked. `send` turns the null into `client_email_missing`.
  if (!recipient) return null;
  // Only the rate limit is turned into `email_failed`. Other errors pass through unchanged.
  await limitMailsOf(server, contract.user_id).catch((error: unknown) => {
    throw isRefusal(error, 'rate_limit') ? new Refusal('email_failed') : error;
  });
  const { language, business } = contract.terms ?? {};
  const seller = tidy(business?.name);
  const subject = wordsIn(language)(`Service agreement from ${seller}`, `Contrato de servicio de ${seller}`);
  return { id: crypto.randomUUID(), fingerprint, recipient, subject, body };
}

/** Sends a mail that `changeContract` has queued. If the mail service is busy, the mail is tried again later. */
export async function sendNow(
  post: MailContext,
  { contract, business, client }: ContractRecords,
  mail: ContractMail,
): Promise<MailOutcome> {
  const outcome = await sendWaitingMail(post, {
    ...mail,
    business,
    client_name: client.name,
    was_tried: false,
    language: contract.terms?.language,
  });
  // Only a busy service is noted in the history here. `send` reports that case as `queued` and
  // other failures as `attention`.
  if (outcome.fate === 'failed' && outcome.isBusy) {
    const detail = { purpose: mail.fingerprint };
    await addEvent(post, contract.id, { kind: 'notification_failed', channel: 'email', detail });
  }
  return outcome;
}
