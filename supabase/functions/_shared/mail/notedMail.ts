import { type ClientMail, type MailContext, sendClientMail } from './clientMail.ts';
import type { MailOutcome } from './service.ts';

interface Note {
  invoiceId: string;
  kind: 'invoice' | 'invoice_reminder';
  fingerprint: string;
}

interface Claim {
  id: string;
  /** "pending": an earlier call is sending this mail, or never learned what became of it. */
  state: 'new' | 'pending' | 'sent';
}

/**
 * Sends a mail about an invoice once, even if several calls ask for it, and updates its row of `email_queue`. The row's
 * id is the mail's key, so a call that finds the row pending can safely send again. If it throws, nothing was sent.
 */
export async function sendNotedMail(
  post: MailContext,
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
  // Even if this try was refused, the earlier one may have sent the mail.
  const isUnknown = outcome.fate === 'unknown' || (outcome.fate === 'failed' && found === 'pending');
  // If a mailbox doesn't say whether it sent an invoice, the row becomes "failed", and a member can send it again. A
  // reminder stays pending, or the next run would send a second one.
  const isInDoubt = outcome.fate === 'unknown' && outcome.isFinal;
  const isFinal = kind === 'invoice' && isInDoubt;
  if (isUnknown && !isFinal) return { fate: 'unknown', found, isFinal: isInDoubt };

  const isBusy = outcome.fate === 'failed' && outcome.isBusy;
  const notes = server.from('email_queue');
  // The call that added the row may have deleted it meanwhile, after a refusal.
  const isNoteGone = found === 'pending' && (await notes.select('id').eq('id', id)).data?.length === 0;
  const noted = isNoteGone ? await claim().catch(() => null) : null;
  // Deletes the row while the service is busy, or the client's history would list each try.
  const { error } = isBusy
    ? await notes.delete().eq('id', id)
    : await server.rpc('record_client_mail', {
        p_mail_id: noted?.id ?? id,
        p_message_id: outcome.fate === 'sent' ? outcome.messageId : null,
        p_status: outcome.fate,
      });
  // If the mail service reports on this mail later, `resend-webhook` may still record the outcome.
  if (error) console.error(`Mail ${id} could not be noted as ${outcome.fate}: ${error.message}`);
  return { fate: outcome.fate, found, isBusy, isFinal };
}
