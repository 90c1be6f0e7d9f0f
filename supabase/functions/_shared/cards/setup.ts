import type Stripe from 'stripe';
import { z } from 'zod';
import { chosenLimit, usualLimit } from '../billing/autopayLimit.ts';
import { type BilledVisit, visitDraft } from '../billing/drafts.ts';
import type { Server } from '../clients.ts';
import { CONTRACTS_FOR_PRICE } from '../contracts/agreedPrice.ts';
import type { Row } from '../database.ts';
import { billingEmailOf, fetchBusiness } from '../documents/records.ts';
import { usableAddress } from '../emailAddress.ts';
import { limit } from '../limits.ts';
import { fromCents, toCents } from '../money.ts';
import { sendPush } from '../push.ts';
import { textIn } from '../pushTexts.ts';
import { BILLED_PLAN_STATES } from '../states.ts';
import { autopayPageUrl, cardLinkUrl } from './links.ts';
import { cardName, closePayment } from './payments.ts';
import {
  type PaymentContext,
  hasProcessor,
  idOf,
  processorOf,
  refusal,
  refuseProcessorError,
} from './processor.ts';
import {
  amountText,
  canadianMandate,
  currencyOf,
  type Merchant,
  MERCHANT_COLUMNS,
  merchantOf,
  methodsOf,
  refuseIfAny,
  whyNotOnline,
} from './terms.ts';

// A client saves a card or bank account for AutoPay.

const LINK_DAYS = 90;
/**
 * A new mail contains an earlier link again only if that link is younger than this. A link works for 90 days
 * (`LINK_DAYS`). A mail can be about a visit in eight weeks, and its link must still work then.
 */
const OFFERED_DAYS = 30;
const WHEN_CHARGED = 'after each visit, and for each monthly bill if you have a season';
/**
 * Later charges by these methods must name the mandate that the client agreed to. For the others, the processor finds
 * it.
 */
const NAMING_MANDATE = ['payto', 'acss_debit'];
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();

/**
 * The highest single charge that the client allows with a new setup. `asked` is ignored if the owner has set a limit
 * for this client. The result is always enough for a season's monthly bill. If the owner has set no limit, neither for
 * this client nor for all clients, it is also enough for the dearest visit of a series.
 */
export async function setupLimitCents(
  { server }: PaymentContext,
  client: Row<'clients'>,
  merchant: Merchant,
  asked?: number,
): Promise<number> {
  const { data: seasons } = await server
    .from('seasonal_plans')
    .select('monthly_amount_cents')
    .eq('client_id', client.id)
    .in('billing_status', BILLED_PLAN_STATES)
    .throwOnError();
  const visits = chosenLimit(client, merchant) ? [] : await visitCents(server, client);
  return Math.max(
    toCents(client.autopay_limit || asked || usualLimit(client, merchant)),
    ...seasons.map(({ monthly_amount_cents }) => monthly_amount_cents),
    ...visits,
  );
}

/** The most that each open visit of the client's series can cost, with tax and card fee. */
async function visitCents(server: Server, { id, user_id }: Row<'clients'>): Promise<number[]> {
  const read = server
    .rpc('dearest_visits', { p_client_id: id })
    .select<string, BilledVisit>(`*, client:clients(*, ${CONTRACTS_FOR_PRICE})`);
  const { data: visits } = await read.throwOnError();
  if (!visits.length) return [];
  // Ignores referral credits, as each lowers the fee of only one payment.
  const business = { ...(await fetchBusiness(server, user_id)), referral_fee_credits: 0 };
  return visits.map((visit) =>
    toCents(visitDraft({ ...visit, invoice: null }, { business, client: visit.client }).total_amount),
  );
}

/** `limitCents` is the proposed limit for one charge. `url` and `cardUrl` are the same link, which works once. */
export async function createSetupLink(
  { server, env }: PaymentContext,
  client: Row<'clients'>,
  limitCents: number,
  { withCardUrl = false } = {},
): Promise<{ url: string; cardUrl?: string }> {
  const id = crypto.randomUUID();
  const url = cardLinkUrl(env, `setup?t=${id}`);
  const cardUrl = withCardUrl ? `${url}&by=card` : undefined;
  const link = {
    id,
    url,
    card_url: cardUrl,
    user_id: client.user_id,
    client_id: client.id,
    max_amount_cents: limitCents,
  };
  await server.from('setup_links').insert(link).throwOnError();
  return { url, cardUrl };
}

type Authority = Pick<Row<'payment_authorities'>, 'autopay_state' | 'paused_by'>;

/** Also false if the card is paused because the business takes only bank debits now: the client needs a new setup. */
export const hasAutopay = ({ autopay_state, paused_by }: Authority): boolean =>
  autopay_state !== 'off' && !paused_by;
const hasOrStopped = (authority: Authority): boolean =>
  authority.paused_by === 'client' || hasAutopay(authority);

/**
 * The link with which invoices and e-mails offer AutoPay. It stays the same for some weeks. Null if the client has
 * AutoPay or is archived, or the business takes no payments online. Clients who have stopped AutoPay get a link only if
 * it `isAskedFor`.
 */
export async function setupLinkToOffer(
  cards: PaymentContext,
  clientId: string,
  { isAskedFor = false } = {},
): Promise<string | null> {
  const { server, env } = cards;
  if (!hasProcessor(env)) return null;
  const read = server
    .from('clients')
    .select(
      `*, business:profiles!clients_user_id_fkey(${MERCHANT_COLUMNS}), payment_authorities(autopay_state, paused_by),
      setup_links(url, max_amount_cents)`,
    )
    .is('setup_links.used_at', null)
    .gt('setup_links.created_at', daysAgo(OFFERED_DAYS));
  const { data: client } = await read.eq('id', clientId).single().throwOnError();
  const authority: Authority | null = client.payment_authorities;
  const isSettled = authority && (isAskedFor ? hasAutopay : hasOrStopped)(authority);
  if (client.archived || whyNotOnline(client.business) || isSettled) return null;
  const limitCents = await setupLimitCents(cards, client, client.business);
  const links: { url: string; max_amount_cents: number | null }[] = client.setup_links;
  const known = links.find(({ max_amount_cents }) => max_amount_cents === limitCents);
  return (known ?? (await createSetupLink(cards, client, limitCents))).url;
}

/** The address of the processor's page for a setup link. Throws a `Refusal` with a code of `REFUSALS`. */
export async function openSetupPage(
  cards: PaymentContext,
  linkId: string,
  { byCard = false } = {},
): Promise<string> {
  const { server, env } = cards;
  if (!z.guid().safeParse(linkId).success) throw refusal('setup_link_expired');
  const { data: link } = await server
    .from('setup_links')
    .select('*, clients(*, has_portal)')
    .eq('id', linkId)
    .is('used_at', null)
    .gt('created_at', daysAgo(LINK_DAYS))
    .maybeSingle()
    .throwOnError();
  if (!link) return openSetupPage(cards, await newerLink(cards, linkId), { byCard });
  if (link.clients.archived) throw refusal('setup_link_expired');
  const client: Row<'clients'> = link.clients;
  const merchant = await merchantOf(server, client.user_id);
  refuseIfAny(whyNotOnline(merchant));
  await limit(server, { kind: 'setup_page', subject: linkId, most: 30, minutes: 60 });

  const offered = methodsOf(merchant);
  // The business may have switched cards off since the link was sent.
  const methods = byCard && offered.includes('card') ? ['card' as const] : offered;
  // A season may have begun since the link was sent.
  const most = await setupLimitCents({ server, env }, client, merchant, fromCents(link.max_amount_cents!));
  const email = usableAddress(billingEmailOf(client));
  const session = await processorOf(cards)
    .checkout.sessions.create({
      mode: 'setup',
      currency: currencyOf(merchant),
      allowed_payment_method_types: methods,
      ...(client.stripe_customer_id
        ? { customer: client.stripe_customer_id }
        : { customer_creation: 'always', customer_email: email }),
      payment_method_options: {
        ...(methods.includes('payto') && {
          payto: { mandate_options: { amount: most, amount_type: 'maximum' } },
        }),
        ...(methods.includes('acss_debit') && {
          acss_debit: { currency: 'cad', mandate_options: canadianMandate(WHEN_CHARGED) },
        }),
      },
      setup_intent_data: {
        on_behalf_of: merchant.stripe_account_id!,
        metadata: { setup_link_id: linkId, limit_cents: most },
      },
      custom_text: {
        submit: {
          message: `${merchant.business_name ?? 'The business'} may charge you ${WHEN_CHARGED}, up to ${amountText(most, merchant)} at a time. When an invoice asks you to pay, please pay it yourself.`,
        },
      },
      success_url: `${autopayPageUrl(env, 'saved', !!link.clients.has_portal)}&t=${linkId}`,
    })
    .catch(refuseProcessorError);
  return session.url!;
}

/** The client's newer link, if one is open: they may have tapped the link in an older mail. */
async function newerLink({ server }: PaymentContext, linkId: string): Promise<string> {
  const read = server.from('setup_links').select('client_id, created_at, used_at').eq('id', linkId);
  const { data: closed } = await read.maybeSingle().throwOnError();
  if (!closed) throw refusal('setup_link_expired');
  const { data: newer } = await server
    .from('setup_links')
    .select('id')
    .eq('client_id', closed.client_id)
    .is('used_at', null)
    .gt('created_at', closed.used_at ?? closed.created_at)
    .gt('created_at', daysAgo(LINK_DAYS))
    .order('created_at', { ascending: false })
    .limit(1)
    .throwOnError();
  if (!newer[0]) throw refusal('setup_link_expired');
  return newer[0].id;
}

interface EndedAuthority {
  merchant_id: string;
  client: { id: string; name: string };
}

/**
 * Ends AutoPay after the client has ended a bank debit's mandate at their bank. Only a new setup brings AutoPay back.
 */
export async function endAutopayWithMandate(
  cards: PaymentContext,
  { status, payment_method }: Stripe.Mandate,
): Promise<void> {
  if (status !== 'inactive') return;
  const end = cards.server.from('payment_authorities').update({
    mandate_status: 'revoked',
    is_paused: true,
    paused_by: 'client',
  });
  const { data: ended } = await end
    .match({ platform_payment_method_id: idOf(payment_method), mandate_status: 'active' })
    .select('merchant_id, client:clients(id, name)')
    .throwOnError();
  for (const authority of ended) await tellOwner(cards, authority, 'push.autopayEnded');
}

/** Stops AutoPay for a client who asks for that on our site. If the processor can't be reached, call this again. */
export async function stopAutopay(cards: PaymentContext, client: Row<'clients'>): Promise<void> {
  const stop = cards.server.rpc('stop_autopay', { p_client_id: client.id });
  const { data: hasStopped } = await stop.throwOnError();
  try {
    await cancelCharges(cards, client);
  } finally {
    if (hasStopped) await tellOwner(cards, { merchant_id: client.user_id, client }, 'push.autopayStopped');
  }
}

/** Cancels charges that are only prepared. Those that a bank has begun to settle stay. */
async function cancelCharges(cards: PaymentContext, client: Row<'clients'>): Promise<void> {
  const read = cards.server
    .from('card_payments')
    .select('intent_id, via, invoices!inner()')
    .match({ via: 'charge', status: 'open', 'invoices.client_id': client.id });
  const { data: charges } = await read.throwOnError();
  await Promise.all(charges.map((charge) => closePayment(cards, charge))).catch(refuseProcessorError);
}

const tellOwner = (cards: PaymentContext, { merchant_id, client }: EndedAuthority, body: string) =>
  sendPush(cards, merchant_id, {
    category: 'autopay',
    data: { screen: 'ClientDetails', params: { clientId: client.id } },
    wordsIn: (language) => ({
      title: textIn(language, 'push.autopayEndedTitle', { client: client.name })!,
      body: textIn(language, body)!,
    }),
  });

/** Stores the card or account of a setup that succeeded at `at`. */
export async function finishAutopaySetup(
  cards: PaymentContext,
  { id, metadata }: Stripe.SetupIntent,
  at: Date,
): Promise<void> {
  const linkId = z.guid().safeParse(metadata?.setup_link_id).data;
  if (!linkId) return;
  const { setupIntents } = processorOf(cards);
  const intent = await setupIntents.retrieve(id, { expand: ['payment_method'] });
  const method = intent.payment_method as Stripe.PaymentMethod;
  const save = cards.server.rpc('save_payment_authority', {
    p_link_id: linkId,
    p_customer_id: idOf(intent.customer),
    p_payment_method_id: method.id,
    p_mandate_id: NAMING_MANDATE.includes(method.type) ? idOf(intent.mandate) : null,
    p_brand: method.type,
    p_at: at,
    p_limit_cents: Number(metadata?.limit_cents),
  });
  await save.throwOnError();
  await cards.server
    .from('payment_authorities')
    .update(accountOf(method))
    .match({ platform_payment_method_id: method.id })
    .throwOnError();
}

function accountOf(method: Stripe.PaymentMethod) {
  // The details stand under the name of their type, such as "card".
  const { brand, last4 }: { brand?: string; last4?: string } = Object(Object(method)[method.type]);
  return { card_name: cardName(brand) ?? null, last4: last4 ?? null };
}
