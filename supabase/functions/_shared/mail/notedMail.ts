import { type ClientMail, type Post, sendClientMail } from './clientMail.ts';
import type { MailOutcome } from './service.ts';

interface Note {
  invoiceId: string;
  kind: 'invoice' | 'invoice_reminder';
  /** Mails with the same one are the same mail. */
  fingerprint: string;
}

interface Claim {
  id: string;
  /** "pending": an earlier call is sending this mail, or never learned what became of it. */
  state: 'new' | 'pending' | 'sent';
}

/**
 * Sends a mail about an invoice once, however many ask for it, and keeps its row of `email_queue`. The row is
 * written first and its id is the mail's key, so whoever finds it pending can safely send again.
 * If it throws, nothing was sent.
 */
export async function sendNotedMail(
  post: Post,
  { invoiceId, kind, fingerprint }: Note,
  mail: Omit<ClientMail, 'key' | 'mailId'>,
): Promise<{ fate: MailOutcome['fate']; found: Claim['state']; isBusy?: boolean; isFinal?: boolean }> {
  const { server } = post;
  async function claim(): Promise<Claim> {
    const note = server.rpc('claim_invoice_mail', {
      p_invoice_id: invoiceId,
      p_kind: kind,
      p_fingerprint: fingerprint,
      p_recipient: mail.to,
      p_subject: mail.subject,
      p_body: mail.text,
    });
    return (await note.throwOnError()).data;
  }
  const { id, state: found } = await claim();
  if (found === 'sent') return { fate: 'sent', found };

  const outcome = await sendClientMail(post, { ...mail, hasLogo: true, key: id, mailId: id });
  // A refusal now says nothing about the earlier try.
  const isUnknown = outcome.fate === 'unknown' || (outcome.fate === 'failed' && found === 'pending');
  // The next call tries a pending mail again, which a mailbox never takes twice. After a failed one it sends another: a
  // member may, who learns of it, but a reminder would go by itself.
  const isFinal = kind === 'invoice' && outcome.fate === 'unknown' && outcome.isFinal;
  if (isUnknown && !isFinal) return { fate: 'unknown', found };

  const isBusy = outcome.fate === 'failed' && outcome.isBusy;
  const notes = server.from('email_queue');
  // The call that had noted it may have been turned down meanwhile, and have taken its note back.
  const isNoteGone = found === 'pending' && (await notes.select('id').eq('id', id)).data?.length === 0;
  const noted = isNoteGone ? await claim().catch(() => null) : null;
  // Each try would be listed in the client's history.
  const { error } = isBusy
    ? await notes.delete().eq('id', id)
    : await server.rpc('record_client_mail', {
        p_mail_id: noted?.id ?? id,
        p_message_id: outcome.fate === 'sent' ? outcome.messageId : null,
        p_status: outcome.fate,
      });
  // The mail's fate stands all the same, and the service's event will write it.
  if (error) console.error(`Mail ${id} could not be noted as ${outcome.fate}: ${error.message}`);
  return { fate: outcome.fate, found, isBusy, isFinal };
}
