/*
 * Tests the page on which a client reads, signs and cancels a contract. A test writes a contract,
 * sends it as staff, and then acts as the client through `page` and as the business through `act`.
 * `change` and `sql` put the database into states that would otherwise take days to reach. The
 * tests share one backend and one business, so a test that alters the business must restore it.
 */
import { Temporal } from 'temporal-polyfill';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { aWrittenContract, type ContractFields, someTerms } from '../../../tests/support/contracts.ts';
import { people } from '../../../tests/support/people.ts';
import { aJob, anInvoice, aSeasonalPlan } from '../../../tests/support/records.ts';

const backend = freshBackend();
/**
 * The sign in `Etc/GMT+12` is reversed: it is twelve hours behind UTC, and Kiritimati is fourteen
 * ahead. At 10:59 UTC the first has 22:59 of the day before, so an hour is left. From 11:00 UTC
 * the second is used, where it is 01:00 of the next day. Being 26 hours apart, the two never share
 * a date.
 */
const FAR_APART = ['Etc/GMT+12', 'Pacific/Kiritimati'] as const;
// In `ZONE` the day differs from UTC's, and doesn't end during the test. `ELSEWHERE` has another day.
const [ZONE, ELSEWHERE] = new Date().getUTCHours() < 11 ? FAR_APART : FAR_APART.toReversed();
const sql = (text: string, ...values: unknown[]) => backend.regions.AU.db.query(text, values);

const READ = { action: 'read' };
const CANCEL = { action: 'cancel' };
const accept = (name = 'Gil Park') => ({ action: 'accept', name });

// Sending is refused outside the US or without a usable time zone, so both must be set before any
// contract is sent.
beforeAll(() => setBusiness(backend, { country: 'US', tzid: ZONE }));
beforeEach(() => backend.faults.reset());

/**
 * Checks the sending itself, so that a refused one fails here and not in a later, less clear
 * expectation.
 */
async function sent(fields?: ContractFields) {
  const contract = await aWrittenContract(backend, fields);
  expect(await contract.send()).toMatchObject({ success: true });
  return contract;
}

test('a draft, a guess and a wildcard open nothing', async () => {
  const draft = await aWrittenContract(backend);
  // Signing and cancelling must give the same answer as reading, or they would reveal that the
  // draft exists.
  for (const action of [READ, accept(), CANCEL]) {
    expect(await draft.page(action)).toEqual({ success: false, code: 'not_found' });
  }
  for (const token of ['', '*', 'unknown', "' or true --"]) {
    expect(await draft.page({ ...READ, token })).toMatchObject({ success: false });
  }
});

test('the page shows what was sent, whatever has changed since, and notes its first opening', async () => {
  const contract = await sent();
  // The new name must not reach the page, as the text was frozen when the contract was sent.
  await sql(`update clients set name = 'Renamed' where id = $1`, contract.client.id);
  // Two openings at once compete to be the first. The single `viewed` event expected below shows
  // that only one of them counts.
  const [page] = await Promise.all([contract.page(READ), contract.page(READ)]);
  expect(page).toMatchObject({
    standing: 'open',
    language: 'en',
    seller: 'Field & Daughters',
    document: { title: 'Service agreement: Mowing' },
    pdf: null,
    signature: null,
  });
  expect(JSON.stringify(page.document)).toContain('and Gil Park');
  const { viewed_at } = await contract.now();
  // A later opening must leave the time of the first one as it is.
  await contract.page(READ);
  expect(await contract.now()).toMatchObject({ viewed_at });
  expect((await contract.events()).filter((event) => event === 'viewed')).toHaveLength(1);
});

test("the business's own PDF comes with its cover", async () => {
  const document_path = `${people.owner.id}/contracts/own.pdf`;
  const bucket = (await backend.clientFor('owner')).storage.from('contract-documents');
  // The file must be there before the contract is sent, since freezing a draft with a missing
  // document is refused.
  await bucket.upload(document_path, 'the agreement', { contentType: 'application/pdf' });
  // An uploaded contract has other required terms than one from the template, so the empty service
  // description doesn't stop it from being sent.
  const { template: _template, ...terms } = someTerms({ serviceDescription: '' });
  const upload = { source: 'upload', document_path, document_name: 'Own.pdf', title: 'Lawn care' } as const;
  const contract = await sent({ ...upload, terms: { ...terms, template: 'upload' } });
  const { pdf, document } = await contract.page(READ);
  expect([pdf.name, document.title]).toEqual(['Own.pdf', 'Lawn care']);
  // Follows the link to show that it really delivers the stored file.
  expect(await (await fetch(pdf.url)).text()).toBe('the agreement');
});

test("the first signature stands, with its evidence and the client's days to cancel", async () => {
  const contract = await sent({
    terms: someTerms({ client: { ...someTerms().client, state: 'CA' } }),
  });
  // A name of white space only is refused, and the contract can still be signed afterwards.
  expect(await contract.page(accept(' \n'))).toMatchObject({ code: 'invalid_request' });
  // Posts directly to the function in order to set the headers that are kept as evidence. The name
  // has spare spaces, which must be gone from the stored signature.
  const fromPhone = async () => {
    const response = await fetch(`${backend.regions.AU.url}/functions/v1/contract-page`, {
      method: 'POST',
      headers: { 'user-agent': 'A phone', 'cf-connecting-ip': '203.0.113.9' },
      body: JSON.stringify({ ...accept(' Gil  Park '), token: contract.contract.share_token }),
    });
    return response.json();
  };
  // A double tap on the button must not look like an error: both calls succeed, though only one
  // `signed` event is stored. Another name is refused afterwards.
  expect(await Promise.all([fromPhone(), fromPhone()])).toEqual([{ success: true }, { success: true }]);
  expect(await contract.page(accept('Somebody Else'))).toMatchObject({ success: false, code: 'closed' });

  const now = await contract.now();
  expect(now).toMatchObject({
    status: 'signed',
    signed_name: 'Gil Park',
    signed_user_agent: 'A phone',
    signed_ip: '203.0.113.9',
  });
  expect((await contract.events()).filter((event) => event === 'signed')).toHaveLength(1);

  const today = Temporal.Now.plainDateISO(ZONE);
  const deadline = Temporal.PlainDate.from(now.cooling_off_deadline!);
  // Five business days in California. There are at most two Sundays and two holidays among them.
  expect(today.until(deadline).days).toBeGreaterThanOrEqual(5);
  expect(today.until(deadline).days).toBeLessThanOrEqual(9);
  // The right to cancel ends at the first moment after the deadline's day, in the business's zone.
  // With a deadline on the 10th, that is the 11th at 00:00.
  const end = Temporal.Instant.from(now.cooling_off_ends_at!).toZonedDateTimeISO(ZONE);
  expect(end.toPlainDateTime().toString()).toBe(`${deadline.add({ days: 1 }).toString()}T00:00:00`);

  const notice = JSON.stringify(now.cancellation_notice);
  const inWords = (day: Temporal.PlainDate) => day.toLocaleString('en-US', { dateStyle: 'long' });
  expect(notice).toContain(`Date of transaction: ${inWords(today)}`);
  expect(notice).toContain(`MIDNIGHT OF ${inWords(deadline)}`);
  const signed = {
    standing: 'signed',
    signature: { name: 'Gil Park', day: today.toString() },
    canCancelUntil: deadline.toString(),
  };
  expect(await contract.page(READ)).toMatchObject(signed);
  // The days were fixed at signing, so they must stay the same when the business moves to a zone
  // with another date.
  await setBusiness(backend, { tzid: ELSEWHERE });
  expect(await contract.page(READ)).toMatchObject(signed);
  await setBusiness(backend, { tzid: ZONE });
});

test('what was withdrawn while its client read it is not accepted', async () => {
  const contract = await sent();
  await contract.page(READ);
  // The page is already open when staff withdraw the contract, so the signature has to be checked
  // against the current state and not against what was read.
  await contract.act({ action: 'cancel' });
  expect(await contract.page(accept())).toMatchObject({ success: false, code: 'closed' });
  expect(await contract.page(READ)).toMatchObject({ standing: 'withdrawn', signature: null });
});

/**
 * Gives the events below a definite order without waiting.
 */
const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();

// The contract counts as sent at minute 10. An offer or season that ended at minute 15 therefore
// withdraws it, but an offer voided at minute 5 doesn't, as the contract was sent again later. A
// null plan means that no season is stored.
test.each([
  ['its offer was withdrawn', { status: 'void' }, null, 'withdrawn'],
  ['the season of its offer was ended', {}, { billing_status: 'cancelled' }, 'withdrawn'],
  ['its season runs', {}, {}, 'open'],
  ['it was sent again after that', { status: 'void', updated_at: inMinutes(5) }, null, 'open'],
] as const)('a contract that nobody has accepted when %s', async (_case, quote, plan, standing) => {
  const contract = await sent();
  const client_id = contract.client.id;
  // The case's own fields come last, so they replace the defaults, including the time.
  const offer = anInvoice({ client_id, type: 'quote', updated_at: inMinutes(15), ...quote });
  const season = aSeasonalPlan({
    client_id,
    origin_quote_id: offer.id,
    updated_at: offer.updated_at,
    ...plan,
  });
  await backend.insert('invoices', [offer]);
  if (plan) await backend.insert('seasonal_plans', [season]);
  await contract.change(`origin_quote_id = '${offer.id}', last_sent_at = '${inMinutes(10)}'`);
  expect(await contract.page(READ)).toMatchObject({ standing });
  // Signing must follow the same rule as the page, or a withdrawn contract could still be
  // accepted.
  expect(await contract.page(accept())).toMatchObject({ success: standing === 'open' });
});

interface Season {
  contract: Awaited<ReturnType<typeof sent>>;
  billing: () => Promise<{
    season: string;
    visits: number;
    paused: string | null;
    bill: string;
    otherInvoice: string;
  }>;
}

/**
 * A signed contract of a client with a saved card. Its season has one visit done, two to come and one sent bill. The
 * client owes for other work too.
 */
async function signedSeason(writtenFor: 'season' | 'offer' = 'season'): Promise<Season> {
  const contract = await sent();
  const client_id = contract.client.id;
  const offer = anInvoice({ client_id, type: 'quote' });
  await backend.insert('invoices', [offer]);
  // The far dates keep the next bill and the open visits in the future whenever the test runs.
  const plan = aSeasonalPlan({ client_id, origin_quote_id: offer.id, next_billing_date: '2096-03-01' });
  const visit = (fields: Partial<Row<'jobs'>>) => aJob({ client_id, seasonal_plan_id: plan.id, ...fields });
  // The second invoice has the same client but no season, so it shows whether a cancellation
  // reaches too far.
  const [bill, other] = [anInvoice({ client_id, seasonal_plan_id: plan.id }), anInvoice({ client_id })];
  // The season goes in before the bill and visits that refer to it.
  await backend.insert('seasonal_plans', [plan]);
  await backend.insert('invoices', [bill, other]);
  await backend.insert('jobs', [
    visit({ status: 'completed', payment_status: 'prepaid' }),
    visit({ scheduled_date: '2096-03-02' }),
    visit({ scheduled_date: '2096-03-09' }),
  ]);
  await backend.insert('payment_authorities', [{ merchant_id: people.owner.id, client_id }]);
  await contract.page(accept());
  // With `offer`, the contract knows only the quote, and its season can be found only through the
  // plan's `origin_quote_id`.
  await contract.change(
    writtenFor === 'season' ? `seasonal_plan_id = '${plan.id}'` : `origin_quote_id = '${offer.id}'`,
  );
  return {
    contract,
    // Reads the database anew at each call, so that a test can compare the state before and after.
    // Archived visits aren't counted: three at first, and one once the two open visits are gone.
    billing: async () => {
      const { rows } = await sql(
        `select billing_status as season, paused_by as paused,
           (select count(*)::integer from jobs where seasonal_plan_id = plan.id and not archived) as visits,
           (select status from invoices where id = $2) as bill, (select status from invoices where id = $3) as "otherInvoice"
         from seasonal_plans plan join payment_authorities authority using (client_id) where plan.id = $1`,
        plan.id,
        bill.id,
        other.id,
      );
      return rows[0];
    },
  };
}

test.each([
  ['season', 'as it was signed'],
  ['offer', 'as it was signed'],
  ['season', 'after the business gave notice'],
] as const)(
  'a contract for a %s that is cancelled in time, %s, ends its season with its bills and AutoPay, and no others',
  async (writtenFor, when) => {
    // The second season belongs to another signed contract and must come through unchanged.
    const [one, other] = [await signedSeason(writtenFor), await signedSeason()];
    const running = { season: 'active', visits: 3, paused: null, bill: 'sent', otherInvoice: 'sent' };
    // Notice from the business neither stops the billing at once nor takes away the client's right
    // to cancel.
    if (when !== 'as it was signed') await one.contract.act({ action: 'cancel' });
    expect(await one.billing()).toEqual(running);
    expect((await one.contract.page(READ)).canCancelUntil).not.toBeNull();
    // Both of two simultaneous cancellations succeed, as with the double signature.
    const answers = await Promise.all([one.contract.page(CANCEL), one.contract.page(CANCEL)]);
    expect(answers).toEqual([{ success: true }, { success: true }]);

    // The completed visit stays, and so does the bill for other work. The season's own bill is
    // voided and AutoPay is paused in the client's name.
    expect(await one.billing()).toEqual({
      season: 'cancelled',
      visits: 1,
      paused: 'client',
      bill: 'void',
      otherInvoice: 'sent',
    });
    expect(await other.billing()).toEqual(running);
    // The client's cancellation takes effect at once, so no later end date may remain, even where
    // the business had given notice.
    expect(await one.contract.now()).toMatchObject({
      status: 'cancelled',
      cancelled_by: 'client',
      effective_end_date: null,
    });
    expect((await one.contract.events()).at(-1)).toBe('client_cancelled');
    const endDay = Temporal.Now.plainDateISO(ZONE).toString();
    expect(await one.contract.page(READ)).toMatchObject({
      standing: 'cancelled',
      canCancelUntil: null,
      endDay,
    });
  },
);

test('after the midnight of the last day it is too late', async () => {
  const { contract, billing } = await signedSeason();
  // Moves the end to the present instead of waiting for days. The end itself is already too late,
  // so the next request must be refused.
  await contract.change(`cooling_off_ends_at = now()`);
  expect(await contract.page(CANCEL)).toMatchObject({ success: false, code: 'closed' });
  expect(await contract.page(READ)).toMatchObject({ standing: 'signed', canCancelUntil: null });
  expect((await billing()).season).toBe('active');
});

test('what is not signed has nothing to cancel', async () => {
  const contract = await sent();
  expect(await contract.page(CANCEL)).toMatchObject({ success: false, code: 'closed' });
  // The refused cancellation must leave the contract open for signing.
  expect((await contract.now()).status).toBe('sent');
});
