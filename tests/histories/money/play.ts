import { setTimeout as sleep } from 'node:timers/promises';
import { findInvoicePage, requestPayPage } from '@/invoicing/clientPage/invoicePageData';
import { CardsError } from '../../../local/outside/cards/ledger.ts';
import type { Row } from '../../../local/rows.ts';
import { at, openAccount } from './bank';
import { check, checkAllInvoiced } from './check';
import { openPortal } from './autopay';
import { act, type List } from './deeds';
import { resetApp } from './phone';
import { type Deed, type History, OUTCOMES, type Outage, type Step } from './steps';
import { MOBILES, type Town } from './town';

/** Plays a history, lets everything that is on its way arrive, and checks the money. */
export async function play({ country, steps }: History, town: Town): Promise<void> {
  const visits = await town.begin(country);
  const { cards } = town.region;
  const bank = openAccount(town);
  const lists: List[] = [];
  const payPages: string[] = [];
  const told = cards.events.list().length;
  const news = () => cards.events.list().slice(told);
  const earlier = new Set(cards.payments().map(({ id }) => id));
  const payments = () => cards.payments().filter(({ id }) => !earlier.has(id));
  const portal = openPortal(town, payments);

  const showList = (place: 0 | 1) =>
    town.phones[place]!.use(async (app) => {
      const list = app.createHistoryStore();
      lists[place] = list;
      await list.actions.fetchHistory();
    });

  async function during<T>(outage: Outage | undefined, happens: () => Promise<T>): Promise<T> {
    if (!outage) return happens();
    const options = { nth: outage.later + 1, times: Infinity };
    const trouble = town.backend.faults.next({ at: 'outside', path: /cards/ }, outage.fault, options);
    return happens().finally(() => trouble.release());
  }

  async function onPhone(deed: Deed) {
    const phone = town.phones[deed.phone]!;
    if (/deposit|statement/.test(deed.does)) await bank.awaitDeposit(deed.row);
    if (deed.does.endsWith(' a deposit')) await bank.link();
    phone.fates = [...(deed.fates ?? [])];
    const end = await during(deed.outage, () =>
      phone.use((app) => act(app, lists[deed.phone]!, deed, town, bank)),
    );
    phone.fates = [];
    if (end !== 'killed') return;
    // The app is opened again, with what it had stored.
    await phone.open(resetApp);
    await phone.use((app) => app.queueInterruptedTaps());
    await showList(deed.phone);
  }

  async function onClientPage({ client: does, which }: Extract<Step, { client: string }>) {
    if (does === 'replies STOP') {
      const stop = 'insert into sms_stops select $1, phone_number from sms_senders on conflict do nothing';
      await town.rows(stop, MOBILES[country]);
      return;
    }
    if (does === 'stops AutoPay') return portal.stop(which);
    if (does === 'sets AutoPay up') return portal.setUp(which);
    if (does === 'opens page' || !payPages.length) {
      const invoices = await town.rows<Row<'invoices'>>(
        `select * from invoices where status <> 'draft' order by created_at, id`,
      );
      const token = at(invoices, which)?.share_token;
      const page = token && (await findInvoicePage(token));
      const answer = page && page.document.action === 'pay' && (await requestPayPage(page));
      if (answer && answer.success) payPages.push(answer.url);
    }
    const url = at(payPages, which);
    // Another member has just raised the total.
    if (url && does === 'pays an earlier total')
      await town.rows(
        `update invoices set total_amount = total_amount + 10, net_amount = net_amount + 10
         where checkout_session_id = $1 and status in ('sent', 'failed')`,
        url.split('/').at(-1),
      );
    if (url && does !== 'opens page')
      await cards.finishPage(url, undefined, OUTCOMES[does]).catch(unlessRefused);
  }

  async function atProcessor({ processor: does, which }: Extract<Step, { processor: string }>) {
    if (does === 'tells') {
      const event = at(news(), which);
      if (event) await cards.events.deliver(event);
      return;
    }
    const isOver = does === 'settles a debit' || does === 'fails a debit';
    const own = () => payments().filter(({ status }) => status === (isOver ? 'processing' : 'succeeded'));
    // If there is no such payment, a client makes one.
    if (!own().length) await onClientPage({ client: isOver ? 'takes the settling bank' : 'pays', which });
    const payment = at(own(), which);
    if (!payment) return;
    const { id } = payment;
    const ofPayment = (one: { payment_intent: string }) => one.payment_intent === id;
    const dispute = cards.ledger.list('dispute').find(ofPayment);
    const refund = cards.ledger.list('refund').find(ofPayment);
    if (isOver) {
      await cards.settle(id, does === 'settles a debit' ? 'succeeds' : 'fails');
    } else if (does === 'refunds' || does === 'refunds a part') {
      // Disputed money is with the client's bank.
      if (!dispute) await cards.refund(id, does === 'refunds' ? {} : { cents: 1000 }).catch(unlessRefused);
    } else if (does === 'fails a refund') {
      if (!dispute) await cards.endRefund((refund ?? (await cards.refund(id))).id, 'failed');
    } else if (!refund) {
      const open = dispute ?? (await cards.dispute(id));
      if (does !== 'disputes' && open.status === 'needs_response')
        await cards.endDispute(open.id, does === 'drops a dispute' ? 'won' : 'lost');
    }
  }

  async function deliverLate() {
    for (const phone of town.phones) await phone.deliverLate();
  }

  async function happen(step: Step): Promise<void> {
    if ('phone' in step) await onPhone(step);
    else if ('client' in step) await onClientPage(step);
    else if ('processor' in step) await atProcessor(step);
    else if ('bank' in step) await bank.happen(step);
    else if ('network' in step) await deliverLate();
    else await during(step.outage, () => work(town));
  }

  for (const place of [0, 1] as const) await showList(place);
  for (const { meanwhile, ...step } of steps) {
    if (meanwhile) {
      const { later, step: other } = meanwhile;
      // A phone does one thing at a time.
      const free =
        'phone' in step && 'phone' in other ? { ...other, phone: (1 - step.phone) as 0 | 1 } : other;
      town.later(later, () => happen(free));
    }
    await happen(step as Step);
    await town.calm();
  }

  // Everything arrives at last, the newest first, and some of it again.
  await deliverLate();
  for (let round = 0; round < 3; round += 1) {
    for (const phone of town.phones) await phone.use((app) => app.syncOfflineActions());
    for (const { id, status } of payments()) if (status === 'processing') await cards.settle(id);
    for (const event of news().toReversed()) await cards.events.deliver(event);
    await bank.report();
    await work(town);
  }
  await check(town, visits, payments(), bank.deposits());

  // Whatever is still open goes out when the owner closes the day.
  await town.phones[0]!.use((app) =>
    app.billJobs(
      visits.map(({ id }) => id),
      false,
    ),
  );
  for (let round = 0; round < 2; round += 1) await work(town);
  await checkAllInvoiced(town);
  await portal.check();
}

function unlessRefused(error: unknown): void {
  if (!(error instanceof CardsError)) throw error;
}

/** Hours go by, and the backend does what is due. */
async function work({ region }: Town): Promise<void> {
  const { db, url, keys } = region;
  await db.query(`
    update card_payments set created_at = created_at - interval '2 hours', updated_at = updated_at - interval '2 hours';
    update invoices set checkout_expires_at = checkout_expires_at - interval '2 hours'
      where checkout_expires_at is not null;
    update invoices_to_collect set tried_at = null;
    delete from setbacks;
    update sms_messages set send_after = now() where status = 'scheduled'`);
  const due = await db.query<{ name: string }>(`
    select 'collect-invoices' as name where exists (select from invoices_to_collect)
    union all select 'send-due-texts' where exists (select from sms_messages where status = 'scheduled')
    union all select 'send-notices' where exists (select from notices_due(true))
    union all select 'check-card-payments' where exists (select from card_payments_to_check())`);
  for (const { name } of due.rows) {
    const isUnderWay = async () =>
      (await db.query('select from function_runs where name = $1', [name])).rowCount! > 0;
    // If this happens during a run of the same function, that run waits for us. So we can't wait for its end.
    const isWithin = await isUnderWay();
    await fetch(`${url}/functions/v1/${name}`, { method: 'POST', headers: { apikey: keys.serviceRoleKey } });
    while (!isWithin && (await isUnderWay())) await sleep(1);
  }
}
