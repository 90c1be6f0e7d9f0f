import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import {
  addresseeOf,
  billingEmailOf,
  type Business,
  businessNameOf,
  type Client,
} from '../_shared/documents/records.ts';
import { present, formattersFor } from '../_shared/documents/formatters.ts';
import { fingerprintOf } from '../_shared/fingerprint.ts';
import { limitQueuedMails, type MailContext, sendClientMail } from '../_shared/mail/clientMail.ts';
import { button, greeting, letterOf, paragraph } from '../_shared/mail/letter.ts';
import { mailRefused, type SetupEmailAnswer, type SetupEmailRequest } from '../_shared/mail/wire.ts';
import { fromCents } from '../_shared/money.ts';
import { rowOf, staffBusinesses } from '../_shared/staff.ts';

const Body = z.object({
  clientId: z.guid(),
  setupUrl: z.string().max(2000),
  cardUrl: z.string().max(2000).optional(),
}) satisfies z.ZodType<SetupEmailRequest>;

interface SetupLink {
  url: string;
  card_url: string | null;
  max_amount_cents: number | null;
  business: Business;
}

export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const businessIds = await staffBusinesses(request, server);
  const body = await bodyOf(request, Body);
  const client = await rowOf(server, 'clients', body.clientId, businessIds);
  const answer = await mailSetupLink({ server, env }, client, body);
  return Response.json(answer, { status: answer.success ? 200 : 400 });
};

async function mailSetupLink(
  post: MailContext,
  client: Client,
  { setupUrl, cardUrl }: SetupEmailRequest,
): Promise<SetupEmailAnswer> {
  // Only a link that we made for this client, or members could mail any link in the business's name.
  const { data: links } = await post.server
    .from('setup_links')
    .select('*, business:profiles!setup_links_user_id_fkey(*)')
    .eq('client_id', client.id)
    .is('used_at', null)
    .throwOnError();
  const link = (links as SetupLink[]).find(
    ({ url, card_url }) => url === setupUrl && (!cardUrl || card_url === cardUrl),
  );
  if (!link) return mailRefused('setup_link_unknown');
  // Prefers the client's own address, as the app tells the user that the mail goes there. Nobody gets a copy, as
  // everybody who has the link can save a card.
  const to = client.email?.trim() || billingEmailOf(client);
  if (!to) return mailRefused('missing_client_email');

  // The app calls this for one client after another when the owner invites many at once.
  await limitQueuedMails(post.server, [client.user_id], 1);
  const mail = { to, ...invitation(client, link) };
  const fingerprint = fingerprintOf(mail);
  const outcome = await sendClientMail(post, {
    ...mail,
    business: link.business,
    key: `autopay/${fingerprint}`,
  });
  if (outcome.fate === 'unknown') return mailRefused('email_unconfirmed');
  if (outcome.fate === 'failed' && !outcome.isBusy) return mailRefused('email_failed');

  const queue = post.server.from('email_queue');
  const invitations = { client_id: client.id, kind: 'autopay' };
  // Replaces an invitation that still waits. If this fails, the client gets both.
  await queue
    .delete()
    .match({ ...invitations, status: 'pending' })
    .is('tried_at', null);
  const row = {
    ...invitations,
    merchant_id: client.user_id,
    recipient: to,
    subject: mail.subject,
    body: mail.text,
  };
  if (outcome.fate === 'sent') {
    const { messageId: provider_message_id } = outcome;
    // A repeated request sends no second mail, and gets the same `messageId`. So the client's history lists the
    // invitation once. If this write fails, only the history lacks it.
    const id = fingerprintOf({ provider_message_id }).slice(0, 32);
    const sent = { ...row, id, provider_message_id, status: 'sent', sent_at: new Date() };
    await queue.upsert(sent, { ignoreDuplicates: true });
    return { success: true };
  }
  // Queues the invitation. If it is requested again while it waits, it is still sent once.
  const { data: gone } = await queue
    .select('id')
    .match(invitations)
    .neq('status', 'pending')
    .order('id')
    .throwOnError();
  const waiting = { ...row, id: fingerprintOf({ mail, gone }).slice(0, 32) };
  await queue.upsert(waiting, { ignoreDuplicates: true }).throwOnError();
  return { success: true, code: 'waiting' };
}

function invitation(client: Client, { url, card_url, max_amount_cents, business }: SetupLink) {
  const name = businessNameOf(business);
  const most = max_amount_cents && formattersFor(business.country).money(fromCents(max_amount_cents));
  const blocks = present([
    greeting(client.email?.trim() ? client.name : addresseeOf(client)),
    paragraph(
      `${name} has invited you to set up AutoPay. Set it up once, and they can charge your card or bank account after each visit or monthly bill. When an invoice asks you to pay, please pay it yourself.`,
    ),
    most && paragraph(`No single payment will be more than ${most}.`),
    button('Set up AutoPay', url),
    card_url && button('Use a card instead', card_url),
  ]);
  return { subject: `Set up AutoPay with ${name}`, ...letterOf(blocks) };
}
