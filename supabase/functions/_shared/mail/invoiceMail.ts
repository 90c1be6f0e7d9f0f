import { mailedPdfUrlOf, viewUrlOf } from '../cards/links.ts';
import { whyNotOwed } from '../cards/terms.ts';
import { documentOf } from '../documents/document.ts';
import { sharedPhotoPaths } from '../documents/photos.ts';
import { asIfSent, billingEmailOf, type DocumentRecords, fetchRecords } from '../documents/records.ts';
import type { ClientDocument } from '../documents/wire.ts';
import { fingerprintOf } from '../fingerprint.ts';
import { autopayOffer } from './autopayOffer.ts';
import type { MailContext } from './clientMail.ts';
import { documentLetter } from './documentLetter.ts';
import { sendNotedMail } from './notedMail.ts';
import { type InvoiceEmailAnswer, mailRefused } from './wire.ts';

/**
 * Mails an invoice or a quote to its client, and marks it and its visits as sent. The caller has checked who asks. If
 * this throws, nothing was sent.
 */
export async function mailInvoice(post: MailContext, invoiceId: string): Promise<InvoiceEmailAnswer> {
  const records = await recordsWithLink(post, invoiceId);
  if (!records) return mailRefused('invoice_not_found');
  const { invoice, business, client } = records;
  if (invoice.status === 'void') return mailRefused('invoice_closed');
  const to = client && billingEmailOf(client);
  if (!to) return mailRefused('missing_client_email');

  // Treats a draft as sent, so that a second call writes the same mail.
  const sent = asIfSent(records);
  const document = documentOf(sent);
  const photos = await sharedPhotoPaths(post.server, invoice);
  const opening = openingOf(document, photos.length);
  const viewUrl = viewUrlOf(post.env, invoice.share_token!);
  const envelope = { to, cc: client.cc_email, subject: `${document.name} from ${document.from.name}` };
  const offer = whyNotOwed(invoice) ? null : await autopayOffer(post, client.id);

  // Leaves out the AutoPay offer, and the day that only equal invoices name. Both may change between two tries, and the
  // mail must not be sent twice.
  const lasting = documentOf({ ...sent, invoice: { ...sent.invoice, looks_like_another: false } });
  const fingerprint = fingerprintOf({ ...envelope, ...documentLetter(lasting, opening, viewUrl) });
  const note = { invoiceId, kind: 'invoice', fingerprint } as const;
  const { fate, found, isBusy, isFinal } = await sendNotedMail(post, note, {
    ...envelope,
    ...documentLetter(document, opening, viewUrl, offer),
    business,
    pdfUrl: mailedPdfUrlOf(post.env, invoice.share_token!),
  });
  if (fate === 'unknown') return { ...mailRefused('email_unconfirmed'), isFinal };
  if (fate === 'failed') return { ...mailRefused('email_failed'), isBusy };
  if (found === 'new') return { success: true };
  return { success: true, code: 'throttled', reason: found === 'sent' ? 'recent' : 'queued' };
}

function openingOf({ kind, from, total }: ClientDocument, photos: number): string {
  const opening = `Here is your ${kind} from ${from.name} for ${total.value}.`;
  return photos ? `${opening} Its page shows ${photos === 1 ? 'a photo' : `${photos} photos`} too.` : opening;
}

/** A mail needs a link, so a row without a share token gets one. */
export async function recordsWithLink({ server }: MailContext, id: string): Promise<DocumentRecords | null> {
  const records = await fetchRecords(server, { id });
  if (!records || records.invoice.share_token) return records;
  const share_token = crypto.randomUUID().replaceAll('-', '');
  const write = server.from('invoices').update({ share_token }).eq('id', id);
  await write
    .filter('share_token', records.invoice.share_token === null ? 'is' : 'eq', records.invoice.share_token)
    .throwOnError();
  return fetchRecords(server, { id });
}
