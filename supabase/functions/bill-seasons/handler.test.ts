import { backgroundWork } from '../../../local/functions.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { inTransaction } from '../../../local/db.ts';
import { runCronJobs, sendRequests, storeSecrets } from '../../../local/scheduler.ts';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { forgetTries, runServerJob, saveCard } from '../../../tests/support/billing.ts';
import { setBusiness, withCardAccount } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { untilOneWaits } from '../../../tests/support/locks.ts';
import { MAIL_SERVICE } from '../../../tests/support/mail.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aContract, aJob, anInvoice, aSeasonalPlan } from '../../../tests/support/records.ts';
import { sendWaitingTexts, withTextSender, zoneAt } from '../../../tests/support/sms.ts';
import { businessDayOf, daysAfter, daysBetween } from '../_shared/businessDay.ts';

const backend = freshBackend();
withCardAccount(backend);
withTextSender(backend);

const region = () => backend.regions.AU;
const sql = (text: string, ...values: unknown[]) => region().db.query(text, values);
const dayIn = (tzid: string) => businessDayOf({ tzid, country: 'AU' });
const ZONE = zoneAt(12);

beforeEach(async () => {
  await setBusiness(backend, { country: 'AU', tzid: ZONE, is_gst_registered: true });
  await sql('delete from notices');
  await sql(`update seasonal_plans set billing_status = 'cancelled'`);
  const spy = vi.spyOn(console, 'error').mockImplementation(() => {});
  return () => spy.mockRestore();
});

let lastNumber = 0;

/** A season for 100 in three bills, the first of them due today. Its first visit is booked. */
async function aDueSeason(fields: Partial<Row<'seasonal_plans'>> = {}, client: Partial<Row<'clients'>> = {}) {
  const payer = aClient({ email: `ida${++lastNumber}@clients.example`, ...client });
  const plan = aSeasonalPlan({
    client_id: payer.id,
    total_visits: 4,
    visit_price_cents: 2500,
    season_total_cents: 10_000,
    monthly_amount_cents: 3334,
    total_payments: 3,
    next_billing_date: dayIn(ZONE),
    ...fields,
  });
  const root = aJob({ client_id: payer.id, seasonal_plan_id: plan.id });
  await backend.insert('clients', [payer]);
  await backend.insert('seasonal_plans', [plan]);
  await backend.insert('jobs', [root]);
  await sql('update seasonal_plans set root_job_id = $1 where id = $2', root.id, plan.id);
  return {
    client: payer,
    plan,
    mails: () =>
      region()
        .outbox.list()
        .filter(({ to }) => to === payer.email),
    now: async (): Promise<Row<'seasonal_plans'> & { bills: Row<'invoices'>[] }> => {
      const { rows } = await sql(
        `select to_jsonb(p) || jsonb_build_object('bills', array(
           select to_jsonb(i) from invoices i where seasonal_plan_id = p.id order by installment_number)) as found
         from seasonal_plans p where id = $1`,
        plan.id,
      );
      return rows[0].found;
    },
    change: (assignments: string) => sql(`update seasonal_plans set ${assignments} where id = $1`, plan.id),
  };
}

async function billSeasons() {
  await runServerJob(backend, 'bill-seasons');
  await runServerJob(backend, 'collect-invoices');
}

test('on its billing day a season is billed once, however many runs there are', async () => {
  const season = await aDueSeason();
  const notBooked = await aDueSeason();
  await notBooked.change('root_job_id = null');
  await Promise.all([billSeasons(), billSeasons(), billSeasons()]);
  await billSeasons();

  const { bills, ...plan } = await season.now();
  const today = dayIn(ZONE);
  expect(bills).toMatchObject([
    {
      installment_number: 1,
      status: 'sent',
      total_amount: 33.34,
      gst_amount: 3.03,
      fees_passed: false,
      issue_date: today,
      due_date: daysAfter(today, 14),
    },
  ]);
  expect(plan).toMatchObject({ payments_made: 1, amount_billed_cents: 3334, billing_status: 'active' });
  expect(daysBetween(today, plan.next_billing_date!)).toBeGreaterThanOrEqual(28);
  expect(season.mails()).toHaveLength(1);
  expect([(await notBooked.now()).bills, notBooked.mails()]).toEqual([[], []]);

  const page = { action: 'read', token: bills[0]!.share_token };
  expect(await callFunction(backend, 'nobody', 'invoice-page', page)).toMatchObject({
    document: {
      action: 'pay',
      total: { value: '$33.34' },
      lines: [{ description: 'Lawn mowing, bill 1 of 3' }],
    },
  });
});

test('bills that were missed follow one by one, and the last takes what is left', async () => {
  const season = await aDueSeason({ next_billing_date: '2025-11-15', billing_day: 15 });
  const dates = [];
  for (let run = 1; run <= 4; run++) {
    await billSeasons();
    dates.push((await season.now()).next_billing_date);
  }
  const { bills, ...plan } = await season.now();
  expect(dates).toEqual(['2025-12-15', '2026-01-15', null, null]);
  expect(bills.map(({ total_amount }) => total_amount)).toEqual([33.34, 33.34, 33.32]);
  expect(plan).toMatchObject({ payments_made: 3, amount_billed_cents: 10_000, billing_status: 'completed' });
});

test('the day counts that it is at the business', async () => {
  // In Kiritimati it is always a later day than in Pago Pago.
  const { plan } = await aDueSeason({ next_billing_date: dayIn('Pacific/Kiritimati') });
  async function isDueIn(tzid: string): Promise<boolean> {
    await setBusiness(backend, { tzid });
    const { rows } = await sql('select private.is_bill_due(p) from seasonal_plans p where id = $1', plan.id);
    return rows[0].is_bill_due;
  }
  expect([await isDueIn('Pacific/Pago_Pago'), await isDueIn('Pacific/Kiritimati')]).toEqual([false, true]);
});

test('a billing day begins in the morning, and a charge that fails at night is tried again then', async () => {
  const season = await aDueSeason({ next_billing_date: '2025-11-15', payments_made: 2 });
  await saveCard(backend, season.client);
  const states = async () => (await season.now()).bills.map(({ status }) => status);
  await setBusiness(backend, { tzid: zoneAt(2) });
  await billSeasons();
  expect(await states()).toEqual([]);

  await setBusiness(backend, { tzid: ZONE });
  const outage = backend.faults.next({ at: 'outside', path: /payment_intents$/ }, 'cut', { times: Infinity });
  await billSeasons();
  outage.release();
  const collectAt = async (hour: number) => {
    await setBusiness(backend, { tzid: zoneAt(hour) });
    await forgetTries(backend);
    await runServerJob(backend, 'collect-invoices');
    return states();
  };
  await sql(`update invoices_to_collect set created_at = created_at - interval '2 hours'`);
  expect([await collectAt(22), await collectAt(9)]).toEqual([['draft'], ['paid']]);
});

test.each([
  ['a saved card is charged', {}, {}, 'paid', 0],
  ['a card at its limit', { max_amount_cents: 3334 }, {}, 'paid', 0],
  ['a bank debit settles for days', { brand: 'payto' }, {}, 'processing', 0],
  ['over the limit the client is asked to pay', { max_amount_cents: 3333 }, {}, 'sent', 1],
  ['a paused card', { is_paused: true }, {}, 'sent', 1],
  ['without card and address', null, { email: null }, 'draft', 0],
] as const)('%s: the bill is %s', async (_case, card, client, status, mails) => {
  const season = await aDueSeason({}, client);
  if (card) await saveCard(backend, season.client, card);
  await billSeasons();
  const { bills, billing_status } = await season.now();
  expect([bills.map((bill) => bill.status), billing_status]).toEqual([[status], 'active']);
  expect(season.mails()).toHaveLength(mails);
});

test('a client without an e-mail address who wants texts is texted the bill', async () => {
  const wish = { email: null, phone: '0412 555 203', invoice_delivery: 'sms' } as const;
  const season = await aDueSeason({}, wish);
  await billSeasons();
  await sendWaitingTexts(backend);
  expect((await season.now()).bills).toMatchObject([{ status: 'sent', sent_via: 'sms' }]);
  const texts = await sql(
    'select from sms_messages where client_id = $1 and sent_at is not null',
    season.client.id,
  );
  expect(texts.rowCount).toBe(1);
});

test.each([
  ['there is no address', { email: null }, null],
  ['they answered STOP', { email: null, phone: '0412 555 205', invoice_delivery: 'sms' }, null],
  ['their card is refused', { email: null }, { platform_payment_method_id: 'pm_declines' }],
] as const)('the owner hears of a bill that can’t be sent: %s', async (_case, client, card) => {
  const season = await aDueSeason({}, { name: 'Ida Moss', ...client });
  if (card) await saveCard(backend, season.client, card);
  await sql(`insert into sms_stops select '+61412555205', phone_number from sms_senders`);
  await billSeasons();
  await runServerJob(backend, 'collect-invoices');
  await runServerJob(backend, 'send-notices');
  const [bill] = (await season.now()).bills;
  const told = region()
    .outbox.list()
    .filter(({ to, body }) => to === people.owner.email && body.includes(`#${bill!.invoice_number} `));
  expect(told).toMatchObject([{ subject: 'Send Ida Moss their bill' }]);
});

test('an owner with several bills to send hears of them together', async () => {
  const seasons = [];
  for (let count = 0; count < 3; count++) seasons.push(await aDueSeason({}, { email: null }));
  await saveCard(backend, seasons[2]!.client, { platform_payment_method_id: 'pm_declines' });
  const before = region().outbox.list().length;
  await runServerJob(backend, 'bill-seasons');
  await runServerJob(backend, 'send-notices');
  // The notice waits: the third client's card may be declined, and their bill then joins it.
  expect(region().outbox.list()).toHaveLength(before);
  for (const name of ['collect-invoices', 'collect-invoices', 'send-notices'])
    await runServerJob(backend, name);
  const [told, ...others] = region()
    .outbox.list()
    .slice(0, region().outbox.list().length - before);
  expect([told, others]).toMatchObject([{ subject: 'Send 3 clients their bills' }, []]);
  for (const season of seasons)
    expect(told!.body).toContain(`#${(await season.now()).bills[0]!.invoice_number} `);
});

test.each([
  ['an e-mail after a refused card', { platform_payment_method_id: 'pm_declines' }, {}],
  ['an e-mail after a bank debit that failed days later', { brand: 'payto' }, {}],
  [
    'a text after a refused card',
    { platform_payment_method_id: 'pm_declines' },
    { email: null, phone: '0412 555 204', invoice_delivery: 'sms' },
  ],
] as const)('the client gets the bill in %s', async (_case, card, client) => {
  const season = await aDueSeason({}, client);
  await saveCard(backend, season.client, card);
  await billSeasons();
  const [bill] = (await season.now()).bills;
  if (bill!.status === 'processing') await region().cards.settle(bill!.stripe_payment_intent_id!, 'fails');
  await runServerJob(backend, 'collect-invoices');
  await sendWaitingTexts(backend);
  const sent_via = season.client.email ? 'email' : 'sms';
  expect((await season.now()).bills).toMatchObject([{ status: 'failed', sent_via }]);
  expect(season.mails()).toHaveLength(season.client.email ? 1 : 0);
});

test('a declined bill goes out later when the mail service was busy before its charge was closed', async () => {
  const season = await aDueSeason();
  await saveCard(backend, season.client, { platform_payment_method_id: 'pm_declines' });
  const closing = { path: /rpc\/end_collecting/ };
  const stalled = backend.faults.next(closing, 'stall');
  await runServerJob(backend, 'bill-seasons');
  const billing = runServerJob(backend, 'collect-invoices');
  await vi.waitUntil(() => backend.faults.requests(closing).length, 10_000);
  const answer = { status: 429, body: { name: 'rate_limit_exceeded' } };
  const busy = backend.faults.next(MAIL_SERVICE, answer, { times: Infinity });
  // After two minutes another run begins.
  await sql('delete from function_runs');
  const next = runServerJob(backend, 'collect-invoices');
  await vi.waitUntil(() => backend.faults.requests(MAIL_SERVICE).length, 10_000);
  const isUnderWay = async () => (await sql('select from function_runs')).rowCount;
  await vi.waitUntil(async () => !(await isUnderWay()), 10_000);
  busy.release();
  stalled.release();
  await Promise.all([billing, next]);
  await forgetTries(backend);
  await runServerJob(backend, 'collect-invoices');
  expect(season.mails()).toHaveLength(1);
});

test('a bill whose bank debit fails after its client has cancelled the contract isn’t owed', async () => {
  const season = await aDueSeason();
  await saveCard(backend, season.client, { brand: 'payto' });
  await billSeasons();
  const contract = aContract({ client_id: season.client.id, seasonal_plan_id: season.plan.id });
  await backend.insert('contracts', [contract]);
  await sql(`update contracts set status = 'cancelled', cancelled_by = 'client' where id = $1`, contract.id);
  const [bill] = (await season.now()).bills;
  expect(bill!.status).toBe('processing');
  await region().cards.settle(bill!.stripe_payment_intent_id!, 'fails');
  await runServerJob(backend, 'collect-invoices');
  expect((await season.now()).bills).toMatchObject([{ status: 'void' }]);
  expect(season.mails()).toEqual([]);
});

test('nor is a bill that is written while its client cancels the contract', async () => {
  const season = await aDueSeason();
  const of = { client_id: season.client.id, seasonal_plan_id: season.plan.id };
  const contract = aContract(of);
  await backend.insert('contracts', [contract]);
  let cancelling: PromiseLike<unknown> | undefined;
  await inTransaction(region().db, async (tx) => {
    const draft = { ...anInvoice({ ...of, installment_number: 1 }), way: 'email' };
    await tx.query('select add_season_bill($1)', [JSON.stringify(draft)]);
    cancelling = sql(
      `update contracts set status = 'cancelled', cancelled_by = 'client' where id = $1`,
      contract.id,
    );
    await untilOneWaits(region().db);
  });
  await cancelling;
  expect((await season.now()).bills).toMatchObject([{ status: 'void' }]);
});

test.each([
  ['online payments', { online_payments_disabled: true }],
  ['cards', { card_payments_disabled: true }],
])('with %s off a saved card is left alone', async (_case, setting) => {
  const season = await aDueSeason();
  await saveCard(backend, season.client);
  await setBusiness(backend, setting);
  await runServerJob(backend, 'bill-seasons');
  // So the owner can end the season, even if the bill has to wait for the mail service.
  expect(await season.now()).toMatchObject({ billing_status: 'active', bills: [{}] });
  await runServerJob(backend, 'collect-invoices');
  expect((await season.now()).bills).toMatchObject([{ status: 'sent' }]);
});

test('while its last bill is charged a season can’t be ended, also when the function was ended', async () => {
  const season = await aDueSeason({ payments_made: 2, amount_billed_cents: 6668 });
  await saveCard(backend, season.client);
  const outage = backend.faults.next({ at: 'outside', path: /payment_intents$/ }, 'cut', { times: Infinity });
  await billSeasons();
  const app = await backend.clientFor('owner');
  const args = { p_plan_id: season.plan.id };
  const { data: p_summary } = await app.rpc('seasonal_plan_summary', args).throwOnError();
  expect(p_summary).toMatchObject({ billing_status: 'processing', billed_cents: 10_000 });
  expect((await app.rpc('confirm_cancel_seasonal_plan', { ...args, p_summary })).data).toEqual({
    success: false,
  });

  outage.release();
  await forgetTries(backend);
  await runServerJob(backend, 'collect-invoices');
  expect(await season.now()).toMatchObject({
    billing_status: 'completed',
    bills: [{ status: 'paid', total_amount: 33.32 }],
  });
});

test('the hourly job does it, and no member can', async () => {
  const season = await aDueSeason();
  expect(await callFunction(backend, 'owner', 'bill-seasons', {})).toMatchObject({ code: 'server_only' });
  const app = await backend.clientFor('owner');
  expect((await app.rpc('seasons_to_bill')).error).toMatchObject({ code: '42501' });

  await storeSecrets(region());
  for (const minute of ['01', '02']) {
    await runCronJobs(region(), new Date(`2026-03-02T06:${minute}Z`));
    await sendRequests(region());
    await backgroundWork();
  }
  expect(season.mails()).toHaveLength(1);
});
