import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { refreshPayment } from '../_shared/cards/payments.ts';
import { openPayPage, whyNoPayPage } from '../_shared/cards/payPage.ts';
import { type PaymentContext, PROCESSOR_MS } from '../_shared/cards/processor.ts';
import { serverClient } from '../_shared/clients.ts';
import { documentOf } from '../_shared/documents/document.ts';
import { logoUrlOf } from '../_shared/documents/logo.ts';
import { sharedPhotoPaths } from '../_shared/documents/photos.ts';
import {
  type DocumentRecords,
  type Invoice,
  fetchRecords,
  recordsByToken,
} from '../_shared/documents/records.ts';
import type { AcceptAnswer, PageRequest, PayAnswer, ReadAnswer } from '../_shared/documents/wire.ts';
import { present } from '../_shared/documents/formatters.ts';
import { fingerprintOf } from '../_shared/fingerprint.ts';
import { isSeasonalQuote } from '../_shared/invoices/seasonTerms.ts';
import { limit } from '../_shared/limits.ts';
import { sendPush } from '../_shared/push.ts';
import { textIn } from '../_shared/pushTexts.ts';

const PHOTO_SECONDS = 3600;

const token = z.string();
const Body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('read'), token }),
  z.object({ action: z.literal('accept'), token, version: z.string() }),
  z.object({ action: z.literal('pay'), token }),
]) satisfies z.ZodType<PageRequest>;

/** Serves the client's web page. Nobody signs in: the share token is enough. */
export const handler: Handler = async (request, env) =>
  Response.json(await serve({ server: serverClient(env), env }, await bodyOf(request, Body, 4096)));

async function serve(
  cards: PaymentContext,
  request: PageRequest,
): Promise<ReadAnswer | AcceptAnswer | PayAnswer> {
  const records = await recordsByToken(cards.server, request.token);
  if (!records) return { success: false, code: 'not_found' };
  switch (request.action) {
    case 'read':
      return read(cards, await withPaymentKnown(cards, records));
    case 'accept':
      return accept(cards, records, request.version);
    case 'pay': {
      const inTime = { ...cards, deadline: AbortSignal.timeout(PROCESSOR_MS) };
      return { success: true, url: await openPayPage(inTime, records.invoice) };
    }
  }
}

async function read(cards: PaymentContext, records: DocumentRecords): Promise<ReadAnswer> {
  const document = documentOf(records);
  const version = fingerprintOf(document);
  if (document.action === 'pay' && whyNoPayPage(cards, records.invoice, records.business))
    document.action = null;
  const [photos, hasPortal] = await Promise.all([
    photosOf(cards, records.invoice),
    checkHasPortal(cards, records.invoice),
  ]);
  const logo = logoUrlOf(cards.server, records.business);
  return { success: true, document, version, photos, logo, hasPortal };
}

/** A client who has just paid is back here before the processor's event, and must not be asked to pay again. */
async function withPaymentKnown(cards: PaymentContext, records: DocumentRecords): Promise<DocumentRecords> {
  const { id, checkout_session_id } = records.invoice;
  if (!checkout_session_id) return records;
  try {
    await limit(cards.server, { kind: 'pay_page_look', subject: id, most: 60, minutes: 60 });
    const deadline = AbortSignal.timeout(4000);
    await refreshPayment({ ...cards, deadline }, { intent_id: checkout_session_id, via: 'checkout' });
    return (await fetchRecords(cards.server, { id })) ?? records;
  } catch {
    // The document is worth showing as it stands, and "pay" asks the processor again.
    return records;
  }
}

/** Whether the client can sign in on our site, which takes a link that is sent to their e-mail address. */
async function checkHasPortal({ server }: PaymentContext, { client_id }: Invoice): Promise<boolean> {
  if (!client_id) return false;
  const read = server.from('clients').select('has_portal').eq('id', client_id).maybeSingle();
  return (await read.throwOnError()).data?.has_portal === true;
}

async function photosOf({ server }: PaymentContext, invoice: Invoice): Promise<string[]> {
  const paths = await sharedPhotoPaths(server, invoice);
  if (!paths.length) return [];
  // Without its photos the document can still be read and paid.
  const { data } = await server.storage.from('job-photos').createSignedUrls(paths, PHOTO_SECONDS);
  return present((data ?? []).map(({ signedUrl }) => signedUrl));
}

async function accept(
  cards: PaymentContext,
  records: DocumentRecords,
  version: string,
): Promise<AcceptAnswer> {
  const { invoice } = records;
  if (invoice.type !== 'quote' || invoice.status !== 'sent')
    return { success: false, code: 'not_acceptable' };
  if (invoice.accepted_at) return { success: true };
  const document = documentOf(records);
  if (document.action !== 'accept') return { success: false, code: 'quote_expired' };
  if (fingerprintOf(document) !== version) return { success: false, code: 'quote_changed' };

  const { data: accepted } = await cards.server
    .from('invoices')
    .update({ accepted_at: new Date().toISOString() })
    .match({ id: invoice.id, updated_at: invoice.updated_at })
    .select('id')
    .throwOnError();
  if (accepted.length) {
    await tellOwner(cards, records);
    return { success: true };
  }
  // The row was written meanwhile, perhaps only by a second tap or a report of the mail service.
  const again = await fetchRecords(cards.server, { id: invoice.id });
  return again ? accept(cards, again, version) : { success: false, code: 'not_found' };
}

/** Tells the owner that their quote was accepted. For a season, the database does so: see `tell_season_accepted`. */
async function tellOwner(cards: PaymentContext, { invoice, client }: DocumentRecords): Promise<void> {
  if (isSeasonalQuote(invoice)) return;
  await sendPush(cards, invoice.user_id, {
    category: 'quote',
    data: { screen: 'Quotes' },
    wordsIn: (language) => ({
      title: textIn(language, 'push.quoteAccepted', {
        client: client?.name ?? invoice.client_name_snapshot ?? '—',
      })!,
      body: textIn(language, 'quickAdd.quoteNumber', { number: invoice.invoice_number ?? '—' })!,
    }),
  });
}
