/*
 * Ends a contract on the business's behalf and tells the client by e-mail where that is possible.
 * The mail is written first and handed over together with the change of status, and it is sent
 * only once that change has been made. The answer comes last, because it reads from the mail queue
 * what became of the mail. A repeated request changes nothing and is answered from what is stored.
 */
import { Refusal } from '../_shared/answer.ts';
import { businessDayOf } from '../_shared/businessDay.ts';
import type { Server } from '../_shared/clients.ts';
import { changeContract, type ContractRecords, contractUrlOf } from '../_shared/contractRecords.ts';
import { addDays } from '../_shared/contracts/days.ts';
import { usableAddress } from '../_shared/emailAddress.ts';
import { contractClosedText } from '../_shared/contracts/messages.ts';
import type { CancelAnswer, CancelRequest } from '../_shared/contracts/wire.ts';
import { addresseeOf } from '../_shared/documents/records.ts';
import type { MailContext } from '../_shared/mail/clientMail.ts';
import { UNDELIVERED_INVOICE_EMAIL_STATUSES } from '../_shared/states.ts';
import { addEvent } from './history.ts';
import { contractMailFor, sendNow } from './mails.ts';

/**
 * Withdraws a sent contract, or gives notice on a signed one. AutoPay and the season's billing go on: the app asks the
 * member to review them.
 */
export async function cancel(
  post: MailContext,
  records: ContractRecords,
  { expected_status }: CancelRequest,
): Promise<CancelAnswer | null> {
  const { contract } = records;
  const { id, status, cancelled_by } = contract;
  // Reads the mail's state at the time of the call, so it must be called after `sendNow`.
  const answer = async (effective_end_date: string | null): Promise<CancelAnswer> => ({
    success: true,
    client_notice: await noticeOf(post.server, id),
    url: contractUrlOf(post.env, contract),
    effective_end_date,
  });
  // A repeated request, as the first answer may have been lost.
  if (cancelled_by === 'operator') return answer(contract.effective_end_date);
  if (status !== 'sent' && status !== 'signed') throw new Refusal('not_sendable');
  // The client may have signed after the member saw the contract as sent. Without this check, a
  // withdrawal would end a signed agreement.
  if (expected_status && expected_status !== status) throw new Refusal('not_sendable');

  const isSigned = status === 'signed';
  // An unsigned contract never took effect, so it has no last day.
  const effective_end_date = isSigned ? endAfterNotice(records) : null;
  const { language, business } = contract.terms ?? {};
  const addressee = addresseeOf(records.client);
  const canReply = !!usableAddress(records.business.email);
  const news = contractClosedText(
    language,
    addressee,
    business?.name,
    isSigned,
    effective_end_date,
    canReply,
  );
  const mail = await contractMailFor(post, records, 'closed', news);
  const end = {
    status: 'cancelled',
    cancelled_by: 'operator',
    cancelled_at: new Date().toISOString(),
    effective_end_date,
  } as const;
  // Null tells the caller that the change wasn't made. Nothing is mailed or added to the history
  // then.
  if (!(await changeContract(post.server, contract, end, mail))) return null;

  if (mail) await sendNow(post, records, mail);
  else {
    // Without a mail, the history still shows that the client wasn't told.
    const detail = { purpose: 'closed' } as const;
    await addEvent(post, id, { kind: 'notification_skipped', channel: 'email', detail });
  }
  return answer(effective_end_date);
}

/** Null for an uploaded PDF: only its text says how long the notice is. */
function endAfterNotice({ contract: { source, terms }, business }: ContractRecords): string | null {
  // With 30 days of notice, a contract cancelled on 10 April ends on 10 May. Terms that name no
  // notice end it today.
  return source === 'template' ? addDays(businessDayOf(business), terms?.noticeDays ?? 0) : null;
}

/** Whether the client was told by e-mail. */
async function noticeOf(server: Server, contract_id: string): Promise<CancelAnswer['client_notice']> {
  // The fingerprint picks the closing mail, as a contract can have other mails in the queue, such
  // as its invitation.
  const read = server.from('email_queue').select('status').match({ contract_id, fingerprint: 'closed' });
  const { data: mail } = await read.maybeSingle().throwOnError();
  // A mail that surely won't arrive counts like none.
  if (!mail || UNDELIVERED_INVOICE_EMAIL_STATUSES.includes(mail.status)) return 'none';
  return mail.status === 'pending' ? 'queued' : 'sent';
}
