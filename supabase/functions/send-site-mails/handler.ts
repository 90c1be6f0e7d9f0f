import { type Env, type Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { wordsIn } from '../_shared/contracts/text.ts';
import { businessNameOf } from '../_shared/documents/records.ts';
import { limit } from '../_shared/limits.ts';
import type { Post } from '../_shared/mail/clientMail.ts';
import { type Block, button, greeting, letterOf, letterPaper, paragraph } from '../_shared/mail/letter.ts';
import { type MailOutcome, sendMail } from '../_shared/mail/service.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';
import { hashOf, newSecret } from '../_shared/siteSession.ts';
import type { SitePageName } from '../site-sign-in/wire.ts';

interface AskedLink {
  id: string;
  email: string;
  page: SitePageName;
  language: string;
}

interface Invitation {
  id: string;
  user_id: string;
  accountant_email: string;
  accountant_name: string | null;
}

const AT_ONCE = 50;
/** In each region. All mails share the reputation of our sending address. */
const MOST_LINKS_AN_HOUR = 3000;

/** Mails the links with which clients and accountants sign in on our site, and tells accountants that they were invited. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  const post = { server: serverClient(env), env };
  const { data: links } = await post.server
    .from('site_keys')
    .select('id, email, page, language')
    .eq('kind', 'link')
    .is('hash', null)
    .gt('expires_at', new Date().toISOString())
    .order('expires_at')
    .limit(AT_ONCE)
    .overrideTypes<AskedLink[], { merge: false }>()
    .throwOnError();
  const invitations: Invitation[] = (await post.server.rpc('invitations_to_mail').throwOnError()).data;
  const sent = await Promise.allSettled([
    ...links.map((link) => mailLink(post, link)),
    ...invitations.map((invitation) => mailInvitation(post, invitation)),
  ]);
  for (const mail of sent) {
    if (mail.status === 'rejected') console.error(`A mail has to wait: ${(mail.reason as Error).message}`);
  }
  return Response.json({ success: true });
};

async function mailLink(post: Post, { id, email, page, language }: AskedLink): Promise<void> {
  const { server, env } = post;
  const names = await namesFor(post, page, email);
  if (!names) return;
  await limit(server, { kind: 'site_links', subject: 'all', most: MOST_LINKS_AN_HOUR, minutes: 60 });
  const key = newSecret();
  const { data: claimed } = await server
    .from('site_keys')
    .update({ hash: hashOf(key) })
    .eq('id', id)
    .is('hash', null)
    .select('id')
    .throwOnError();
  if (!claimed.length) return;

  const say = wordsIn(language);
  const opening =
    page === 'portal'
      ? say(
          `Here are your invoices, quotes and visits from ${names}.`,
          `Aquí están tus facturas, presupuestos y visitas de ${names}.`,
        )
      : say(`Here are the books of ${names}.`, `Aquí está la contabilidad de ${names}.`);
  const outcome = await mail(env, id, email, say('Your sign-in link', 'Tu enlace para entrar'), language, [
    paragraph(opening),
    button(say('Sign in', 'Entrar'), `${env('SITE_URL')}/${page}?key=${key}`),
    paragraph(
      say(
        "The link works once, for half an hour. If you didn't ask for it, you can ignore this email.",
        'El enlace funciona una vez, durante media hora. Si no lo pediste, puedes ignorar este correo.',
      ),
    ),
  ]);
  if (outcome.fate === 'failed' && outcome.isBusy)
    await server.from('site_keys').update({ hash: null }).eq('id', id).throwOnError();
}

/** The businesses behind the page, for whoever doesn't know our name. Null when there is none any more. */
async function namesFor({ server }: Post, page: SitePageName, email: string): Promise<string | null> {
  const rows =
    page === 'portal'
      ? server.rpc('clients_at', { p_email: email }).select('user_id')
      : server
          .from('accountant_links')
          .select('user_id')
          .eq('accountant_email', email)
          .is('revoked_at', null);
  const found = (await rows.throwOnError()).data as { user_id: string }[];
  const { data: businesses } = await server
    .from('profiles')
    .select('business_name, full_name')
    .in(
      'id',
      found.map(({ user_id }) => user_id),
    )
    .order('business_name')
    .throwOnError();
  return businesses.map(businessNameOf).join(', ') || null;
}

async function mailInvitation(post: Post, invitation: Invitation): Promise<void> {
  const { server, env } = post;
  const { id, user_id, accountant_email, accountant_name } = invitation;
  const note = (mailed_at: Date | null) =>
    server.from('accountant_links').update({ mailed_at }).eq('id', id).throwOnError();
  const { data: business } = await server
    .from('profiles')
    .select('business_name, full_name, email')
    .eq('id', user_id)
    .single()
    .throwOnError();
  const name = businessNameOf(business);
  await note(new Date());
  const outcome = await mail(env, id, accountant_email, `${name} has invited you to read its books`, 'en', [
    greeting(accountant_name ?? ''),
    paragraph(
      `${name} gives you read-only access to its invoices, expenses and tax reports. Sign in with this email address, without a password.`,
    ),
    button('Open the books', `${env('SITE_URL')}/accountant`),
  ]);
  if (outcome.fate === 'failed' && outcome.isBusy) await note(null);
}

const mail = (
  env: Env,
  id: string,
  to: string,
  subject: string,
  language: string,
  blocks: Block[],
): Promise<MailOutcome> => {
  const { text, html } = letterOf(blocks, language);
  const senderName = 'Tavrel';
  return sendMail(env, { senderName, to, subject, text, html: letterPaper(html, senderName, null) }, id);
};
