import { viewUrlOf } from '../_shared/cards/links.ts';
import { documentOf } from '../_shared/documents/document.ts';
import { billingEmailOf } from '../_shared/documents/records.ts';
import type { MailContext } from '../_shared/mail/clientMail.ts';
import { documentLetter } from '../_shared/mail/documentLetter.ts';
import { recordsWithLink } from '../_shared/mail/invoiceMail.ts';
import type { WaitingMail } from '../_shared/mail/waitingMail.ts';

/**
 * The receipt is the paid invoice, with the day and the card. Null if the mail was dropped because the invoice isn't
 * paid.
 */
export async function receiptFor<Mail extends WaitingMail>(
  post: MailContext,
  mail: Mail,
  invoiceId: string,
): Promise<Mail | null> {
  const note = post.server.from('email_queue');
  const { invoice, client, ...rest } = (await recordsWithLink(post, invoiceId))!;
  if (invoice.status !== 'paid' && !mail.was_tried) {
    await note.delete().eq('id', mail.id).throwOnError();
    return null;
  }
  const document = documentOf({ invoice, client, ...rest });
  const { from, total, name } = document;
  const opening = `${from.name} has received your payment of ${total.value}.`;
  const letter = documentLetter(document, opening, viewUrlOf(post.env, invoice.share_token!));
  const recipient = billingEmailOf(client) || mail.recipient;
  const subject = `Receipt for ${name} from ${from.name}`;
  await note.update({ recipient, subject, body: letter.text }).eq('id', mail.id).throwOnError();
  return { ...mail, recipient, cc: client?.cc_email, subject, body: letter.text, html: letter.html };
}
