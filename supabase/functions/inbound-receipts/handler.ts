import { Resend } from 'resend';
import { z } from 'zod';
import { type Env, type Handler, Refusal } from '../_shared/answer.ts';
import { serverClient, type Server } from '../_shared/clients.ts';
import { isEmailAddress } from '../_shared/emailAddress.ts';
import { fingerprintOf } from '../_shared/fingerprint.ts';
import { signedMailEvent } from '../_shared/mail/events.ts';
import { unlessSeen } from '../_shared/outsideEvents.ts';
import { receiptFieldsIn, type ReceiptFields } from '../_shared/receipts/fields.ts';
import { readReceipt } from '../_shared/receipts/reader.ts';
import { storable } from '../_shared/storable.ts';
import { contentsOf, isPhoto, type Mail, type Part, subjectOf } from './parts.ts';
import { plainText } from './plainText.ts';
import { vouchedSender } from './sender.ts';
import { tellMissed } from './tellMissed.ts';

const addresses = z
  .array(z.string())
  .nullish()
  .transform((list) => list ?? []);
const ReceivedMail = z.object({
  type: z.literal('email.received'),
  data: z.object({
    email_id: z.string(),
    to: addresses,
    cc: addresses,
    bcc: addresses,
    received_for: addresses,
  }),
});

interface Context {
  server: Server;
  env: Env;
}

interface Business {
  id: string;
  country: string;
  /** Whether the sender works for the business. */
  is_team: boolean;
}

/**
 * Stores the receipts that businesses forward to their e-mail address for receipts. After a failure or a long wait, the
 * mail service repeats its call, even while we still handle the first one: both write the same rows.
 */
export const handler: Handler = async (request, env) => {
  const secret = env('RECEIPTS_WEBHOOK_SECRET');
  const { data: event } = ReceivedMail.safeParse(await signedMailEvent(request, secret));
  if (event) {
    const { email_id, to, cc, bcc, received_for } = event.data;
    const keys = receiptKeysIn([...to, ...cc, ...bcc, ...received_for]);
    const context = { server: serverClient(env), env };
    if (keys.length) {
      const mail = { provider: 'receipts', event_ref: email_id };
      await unlessSeen(context.server, mail, () => takeMail(email_id, keys, context));
    }
  }
  return Response.json({ success: true });
};

type ReceiptKey = Record<'p_country' | 'p_key', string>;

/** The country and the business's key in addresses such as "expenses+auk7m2@…". */
function receiptKeysIn(all: string[]): ReceiptKey[] {
  const found = new Set(
    all.flatMap((one) => /\bexpenses\+([a-z]{2}[a-z\d]+)@/i.exec(one)?.[1]!.toLowerCase() ?? []),
  );
  return [...found].map((code) => ({ p_country: code.slice(0, 2), p_key: code.slice(2) }));
}

async function takeMail(id: string, keys: ReceiptKey[], context: Context): Promise<void> {
  const { server, env } = context;
  const service = new Resend(env('MAIL_KEY'), { baseUrl: env('MAIL_URL') });
  const { data: mail, error } = await service.emails.receiving.get(id, { html_format: 'cid' });
  // A gateway can answer in the service's place, also with 200.
  if (!mail?.id) throw new Error(`The mail service gave no mail: ${error?.name}`);

  const p_sender = mail.raw && (await vouchedSender(mail.raw.download_url));
  // A forged sender could send receipts in a member's name, or have us tell the owner a false address.
  if (!p_sender) {
    console.warn('A mail to a receipt address was dropped, as its sender may be forged.');
    return;
  }
  const found = await Promise.all(keys.map((key) => takerOf({ ...key, p_sender }, server)));
  const businesses = found.flat();
  if (!businesses.length) return;
  const { parts, missed } = await contentsOf(mail, service);
  const subject = subjectOf(mail);
  const whole = purchaseOf(parts) ?? id;
  const purchases = parts.map((part) => {
    const photo = photoOf(part, parts);
    return { part, email_id: (photo && purchaseOf([photo])) ?? whole };
  });
  await Promise.all(
    businesses.flatMap((business) => {
      const clues = { mail: id, shop: shopOf(mail, business), subject };
      return purchases.map(({ part, email_id }) => hold(part, { ...clues, email_id }, business, context));
    }),
  );
  if (missed.length) {
    await Promise.all(businesses.map((business) => tellMissed(server, business.id, { id, subject, missed })));
  }
}

/** The owner isn't told longer addresses: they may hold a stranger's message. */
const LONGEST_NAMED = 100;

/** The business, if it takes mail from the sender. Otherwise its owner may be told that the mail was refused. */
async function takerOf(mail: ReceiptKey & { p_sender: string }, server: Server): Promise<Business[]> {
  const { data } = await server.rpc('receipt_business', mail).throwOnError();
  if (!data.length && mail.p_sender.length <= LONGEST_NAMED && isEmailAddress(mail.p_sender)) {
    await server.rpc('tell_unlisted_sender', mail).throwOnError();
  }
  return data;
}

/**
 * The same parts get the same id, so that a receipt that is forwarded twice counts once. A text alone gets none:
 * "Parking $5.00" may be a new purchase.
 */
const purchaseOf = (parts: Part[]): string | undefined =>
  parts.some(({ text }) => text === undefined)
    ? fingerprintOf(parts.map(({ bytes }) => fingerprintOf(bytes.toString('base64'))))
    : undefined;

/** If a mail has several photos, each is a receipt of its own. A PDF belongs to the photo of the same name. */
function photoOf(part: Part, parts: Part[]): Part | undefined {
  const photos = parts.filter(isPhoto);
  if (photos.length < 2) return undefined;
  return photos.find((one) => one === part) ?? photos.find(({ name }) => name && name === part.name);
}

interface Clues {
  /** The mail's id at the mail service. */
  mail: string;
  /** Of the expenses with the same `email_id`, only one can be counted. */
  email_id: string;
  shop?: string;
  subject: string;
}

async function hold(
  part: Part,
  { mail, email_id, shop, subject }: Clues,
  business: Business,
  context: Context,
): Promise<void> {
  const id = fingerprintOf([mail, business.id, part.id]).slice(0, 32);
  const receipt_url = `${business.id}/receipts/${id}.${part.extension}`;
  const { error } = await context.server.storage
    .from('expense-receipts')
    .upload(receipt_url, part.bytes, { contentType: part.type, upsert: true });
  if (error) throw error;

  const fields = await fieldsOf(part, business, context);
  const expense = {
    id,
    user_id: business.id,
    email_id,
    receipt_url,
    // The first line of a mail is seldom the shop's name.
    vendor: (part.text !== undefined ? (shop ?? fields.vendor) : (fields.vendor ?? shop))?.slice(0, 200),
    description: (fields.description ?? subject).slice(0, 500),
    amount: fields.amount,
    date_incurred: fields.date,
    gst_included: fields.tax_included,
    gst_amount: fields.tax_amount,
  };
  await context.server.rpc('hold_receipt', { p_expense: storable(expense) }).throwOnError();
}

/**
 * If a receipt can't be read, a person fills in the amount. The model reads receipts only if the owner agreed, whoever
 * forwarded them.
 */
async function fieldsOf(
  { text, bytes }: Part,
  { id, country }: Business,
  context: Context,
): Promise<ReceiptFields> {
  const receipt = text === undefined ? { base64: bytes.toString('base64') } : { text };
  try {
    return await readReceipt(receipt, country, { business_id: id, user_id: id }, context);
  } catch (error) {
    if (error instanceof Refusal) return text === undefined ? {} : receiptFieldsIn(text, country);
    throw error;
  }
}

/** The shop's name or address: the sender of the mail, or of the mail that the team forwarded. */
function shopOf({ text, html, from }: Mail, { is_team }: Business): string | undefined {
  const body = text?.trim() ? text : plainText(html ?? '');
  const sender = /^[>* ]*(?:From|De):\**(.{1,300})/m.exec(body)?.[1] ?? (is_team ? '' : from.slice(0, 300));
  const name = /^[\s"'*]*([^"<>@*]*[^"'<>@*\s])["'*\s]*(?:<|\[|$)/.exec(sender)?.[1];
  return name ?? /[^\s"'<>:[\]]+@[^\s"'<>[\]]+/.exec(sender)?.[0];
}
