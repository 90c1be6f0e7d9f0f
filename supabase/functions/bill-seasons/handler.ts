import type { Handler } from '../_shared/answer.ts';
import { coversCharge } from '../_shared/billing/autopayLimit.ts';
import { collectInvoices } from '../_shared/billing/collect.ts';
import {
  type Authority,
  type BilledClient,
  type BilledSeason,
  seasonDraft,
  usableAuthorities,
} from '../_shared/billing/drafts.ts';
import { seasonWay, type TextingBiller } from '../_shared/billing/listedWay.ts';
import { whyNotOnline } from '../_shared/cards/terms.ts';
import { serverClient } from '../_shared/clients.ts';
import { isBankDebit } from '../_shared/fees/fees.ts';
import type { Post } from '../_shared/mail/clientMail.ts';
import { toCents } from '../_shared/money.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';
import { takeTurns } from '../_shared/turns.ts';

/** The hosted service ends a function after 150 s. The next run bills what is left. */
const MOST_MS = 60_000;
const AT_ONCE = 5;

type DueSeason = BilledSeason & { business: TextingBiller; client: BilledClient };

/** Every five minutes of the business's day, makes the bills of the seasons whose billing day it is. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  const post = { server: serverClient(env), env };
  const turns = { server: post.server, kind: 'season', atOnce: AT_ONCE, end: Date.now() + MOST_MS };
  const due = post.server
    .rpc('seasons_to_bill')
    .select(
      '*, business:profiles!seasonal_plans_user_id_fkey(*, sender:sms_senders(step)), client:clients(*)',
    );
  let billed = 0;
  await takeTurns(turns, (await due.throwOnError()).data as unknown as DueSeason[], async (season) => {
    if (await bill(post, season)) billed += 1;
  });
  await collectInvoices(post);
  return Response.json({ success: true, billed });
};

async function bill({ server }: Post, season: DueSeason): Promise<boolean> {
  const { business, client } = season;
  const authorities = await usableAuthorities(server, { merchant_id: business.id, client_id: client.id });
  const authority = authorities.get(client.id);
  const draft = seasonDraft(season, { business, client, authority });
  const isCharged = !!authority && canCharge(business, authority, toCents(draft.total_amount));
  const way = isCharged ? 'charge' : seasonWay(business, client);
  return (await server.rpc('add_season_bill', { p_draft: { ...draft, way } }).throwOnError()).data;
}

const canCharge = (business: TextingBiller, authority: Authority, cents: number) =>
  !whyNotOnline(business) &&
  (!business.card_payments_disabled || isBankDebit(authority.brand)) &&
  coversCharge(authority, cents);
