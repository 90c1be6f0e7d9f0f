/*
 * Plays the actions on a contract, from sending to cancelling and linking, against a test backend
 * with a database, a file store and a mail service that can be made to fail. Tests write a
 * contract of their own with `written`, act on it as a certain person, and then compare the answer
 * with the stored row, the history and the mails that arrived. The business and the planned faults
 * are shared, so they are set up before the tests. Time isn't waited for: timestamps in the
 * database are moved back instead.
 */
import { createHash } from 'node:crypto';
import { Temporal } from 'temporal-polyfill';
import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { aWrittenContract, type ContractFields, someTerms } from '../../../tests/support/contracts.ts';
import { MAIL_EVENTS, MAIL_SERVICE, sendQueuedMails } from '../../../tests/support/mail.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, anInvoice, aSeasonalPlan } from '../../../tests/support/records.ts';
import { canonicalJson } from '../_shared/contracts/canonicalJson.ts';
import { termsFromPlan } from '../_shared/contracts/terms.ts';

const backend = freshBackend();
/**
 * The business's zone, in which the tests also count their days. If the two differed, dates would
 * be a day apart at some hours.
 */
const ZONE = 'America/Chicago';

// Set only once, so a test that changes the business has to end with these values, as the one
// about the zone does.
beforeAll(() => setBusiness(backend, { country: 'US', tzid: ZONE }));
beforeEach(() => {
  // Drops faults left by the test before, such as one that lasts until it is released. It has to
  // come before the new fault is planned.
  backend.faults.reset();
  // Otherwise the outbox would report each mail as delivered at once.
  backend.faults.next(MAIL_EVENTS, 'cut', { times: Infinity });
});

const written = (fields?: ContractFields, client?: Partial<Row<'clients'>>) =>
  aWrittenContract(backend, fields, client);
/**
 * Counts calendar days from today in the business's zone, as the code does for the end of a
 * notice.
 */
const daysFromNow = (days: number) => Temporal.Now.plainDateISO(ZONE).add({ days }).toString();

describe('sending', () => {
  test('locks what the client will read, and mails its link', async () => {
    // The terms are in Spanish, so that the contract's text and its mail show whether they follow
    // the language of the terms.
    const terms = someTerms({
      language: 'es',
      sellerSignedName: 'Olive Field',
      client: { ...someTerms().client, state: 'OH' },
    });
    const draft = await written({ terms });
    // Sent by the office and not by the owner, as both may send.
    const answer = await draft.send('email', 'office');
    expect(answer).toEqual({ success: true, url: expect.stringContaining('/contract?t='), email: 'sent' });

    const now = await draft.now();
    // The terms were written with the seller's name but no date: sending adds today as the day of
    // signing.
    expect(now).toMatchObject({
      status: 'sent',
      sent_via: 'email',
      send_count: 1,
      sent_at: expect.any(String),
      terms: { sellerSignedDate: daysFromNow(0) },
    });
    const today = Temporal.Now.plainDateISO(ZONE);
    // Only the day is compared, such as "Fecha: 10 de ", which is enough to show the Spanish form.
    expect(JSON.stringify(now.rendered)).toContain(`Fecha: ${today.day} de `);
    // The fingerprint can be computed again from what is stored, as proof.
    expect(now.rendered_sha256).toBe(createHash('sha256').update(canonicalJson(now.rendered)).digest('hex'));
    // An array matches only at the same length, so this also proves that there was just one mail.
    expect(draft.mails()).toMatchObject([
      { subject: 'Contrato de servicio de Field & Daughters', body: expect.stringContaining(answer.url) },
    ]);
    expect(draft.mails()[0]!.html).toContain(`<a href="${answer.url}">`);
    expect(draft.mails()[0]!.html).toContain('lang="es"');
    // The text is frozen before the mail is requested, so the link can't lead to words that still
    // change.
    expect(await draft.events()).toEqual(['frozen', 'send_requested email', 'notification_sent email']);
  });

  // Each row holds the case, the contract's fields, the client's fields, who sends it, and the
  // expected refusal.
  test.each([
    ['by crew', {}, {}, 'crew', { code: 'forbidden' }],
    ['by another business', {}, {}, 'stranger', { code: 'not_found' }],
    ['signed already', { status: 'signed' }, {}, 'owner', { code: 'not_sendable' }],
    ['to nowhere', {}, { email: ' ' }, 'owner', { code: 'client_email_missing' }],
    [
      'without a price',
      { terms: someTerms({ priceCents: 0 }) },
      {},
      'owner',
      { code: 'terms_incomplete', missing: ['price'] },
    ],
    ['without terms', { terms: null }, {}, 'owner', { code: 'terms_incomplete' }],
    [
      'in the words of another template',
      { terms: { ...someTerms(), template: 'us_service_v9' } },
      {},
      'owner',
      { code: 'terms_incomplete' },
    ],
    [
      'without its PDF',
      { source: 'upload', document_path: `${people.owner.id}/contracts/gone.pdf` },
      {},
      'owner',
      { code: 'document_missing' },
    ],
  ] as const)('%s is refused, and nothing changes', async (_case, fields, client, who, refusal) => {
    const draft = await written(fields, client);
    const before = await draft.now();
    // The channel "both" includes e-mail, so a client without an address is refused as well.
    expect(await draft.send('both', who)).toMatchObject({ success: false, ...refusal });
    // The whole row is compared, so a refusal may not leave even a new timestamp or a half-frozen
    // text.
    expect(await draft.now()).toEqual(before);
    expect([await draft.events(), draft.mails()]).toEqual([[], []]);
  });

  test('needs an American business that knows its zone', async () => {
    const draft = await written();
    // "UTC" counts as not knowing the zone, although it is a valid one.
    await setBusiness(backend, { tzid: 'UTC' });
    expect(await draft.send()).toMatchObject({ code: 'terms_incomplete', missing: ['business_timezone'] });
    // The zone is right again, so that the country alone is the reason for this refusal.
    await setBusiness(backend, { tzid: ZONE, country: 'AU' });
    expect(await draft.send()).toMatchObject({ code: 'contracts_unavailable' });
    await setBusiness(backend, { country: 'US' });
    expect(await draft.send()).toMatchObject({ success: true });
  });

  test('two phones at once make one mail; a minute later it goes again', async () => {
    const draft = await written();
    // Both requests start from the same state of the draft. A success has no `code` and adds
    // nothing to the list, so exactly one of them must have failed.
    const answers = await Promise.all([draft.send('email'), draft.send('email', 'office')]);
    expect(answers.flatMap(({ code }) => code ?? [])).toEqual(['draft_changed']);
    // Names no version of the draft, as the contract has been sent by now.
    const again = () => draft.act({ action: 'send', channel: 'email', expected_updated_at: null });
    expect(await again()).toMatchObject({ code: 'too_soon' });
    expect(draft.mails()).toHaveLength(1);

    const frozen = await draft.now();
    // Moves the last sending back by just over a minute, which ends the wait that caused
    // `too_soon`.
    await draft.change(`last_sent_at = last_sent_at - interval '61 seconds'`);
    expect(await again()).toMatchObject({ success: true, email: 'sent' });
    expect(draft.mails()).toHaveLength(2);
    const { rendered, frozen_at } = frozen;
    // Sending again counts up but doesn't render the contract anew: the client must find the same
    // words behind both links.
    expect(await draft.now()).toMatchObject({ send_count: 2, rendered, frozen_at });
  });

  test('a draft that was changed since its member read it stays a draft', async () => {
    const draft = await written();
    // Changes the row after the test has read it, as a second member would.
    await draft.change(`title = 'Hedges'`);
    expect(await draft.send()).toMatchObject({ code: 'draft_changed' });
    expect(await draft.now()).toMatchObject({ status: 'draft', frozen_at: null });
  });

  // A busy service has surely not taken the mail, so it is "queued". If the answer is lost, the
  // mail may have arrived or not, so its state is "unknown".
  test.each([
    ['is busy', { status: 429, body: { statusCode: 429, name: 'daily_quota_exceeded' } }, 'queued'],
    ['loses its answers', 'lost-answer', 'unknown'],
  ] as const)(
    'a mail service that %s gets the mail again, which arrives once',
    async (_case, fault, email) => {
      const draft = await written({ terms: someTerms({ language: 'es' }) });
      // Lasts until `release`, so that no attempt can succeed before that.
      const outage = backend.faults.next(MAIL_SERVICE, fault, { times: Infinity });
      expect(await draft.send('email')).toMatchObject({ success: true, email });
      // The status changes with the request, but `sent_at` waits until the invitation has surely
      // gone out.
      expect(await draft.now()).toMatchObject({ status: 'sent', sent_at: null });
      outage.release();
      // Makes the mail old enough to be tried again without waiting two minutes. The test's rows
      // lie in the database of the region AU, even though the business is American.
      await backend.regions.AU.db.query(
        `update email_queue set created_at = created_at - interval '2 minutes', tried_at = tried_at - interval '2 minutes'`,
      );
      await sendQueuedMails(backend);
      // Exactly one mail, even if the service had already taken it and only its answer was lost.
      expect(draft.mails()).toMatchObject([{ html: expect.stringContaining('lang="es"') }]);
      expect((await draft.now()).sent_at).not.toBeNull();
      expect((await draft.events()).at(-1)).toBe('notification_sent email');
    },
  );

  test('an address that takes no mail leaves the contract open, and says so', async () => {
    // Unlike the blank address above, this one has text in it. So the sending isn't refused at the
    // start, but the mail fails.
    const draft = await written({}, { email: 'gil at home' });
    expect(await draft.send('email')).toMatchObject({ success: true, email: 'attention' });
    expect(await draft.now()).toMatchObject({ status: 'sent', sent_at: null });
    expect((await draft.events()).at(-1)).toBe('notification_failed email');
  });
});

// A bounce takes back `sent_at` if the e-mail was the only way the invitation went. A text that
// was confirmed as sent keeps it.
test.each([
  ['only by e-mail', 'email', 'ready'],
  ['also by text', 'both', 'sent'],
])('an invitation that went %s and came back', async (_case, channel, state) => {
  const contract = await written();
  await contract.send(channel);
  const texted = { action: 'handoff', purpose: 'invite', channel: 'sms', outcome: 'confirmed' };
  // The server can't see a text leave the phone, so the app has to report it.
  if (channel === 'both') await contract.act(texted);
  // Makes sure that the contract counted as sent before the bounce. Otherwise the first case would
  // pass without any effect of the bounce.
  expect((await contract.now()).sent_at).not.toBeNull();
  // Reports the bounce straight to the database, for the mail that was just sent to this
  // contract's client.
  await backend.regions.AU.db.query(
    `select record_client_mail(id, provider_message_id, 'bounced', array[recipient])
       from email_queue where contract_id = $1`,
    [contract.contract.id],
  );
  // "ready" and "sent" are only this test's words for whether `sent_at` is empty.
  expect((await contract.now()).sent_at ? 'sent' : 'ready').toBe(state);
});

test('a contract counts as sent once its invitation has surely left the phone', async () => {
  const draft = await written();
  const handOff = (purpose: string, channel: string, outcome: string) =>
    draft.act({ action: 'handoff', purpose, channel, outcome });
  // A draft has no invitation yet, so nothing can be handed over.
  expect(await handOff('invite', 'sms', 'confirmed')).toMatchObject({ code: 'not_sendable' });
  await draft.send('sms');
  // None of these three counts as sending: the text was only opened, the share sheet was
  // dismissed, and what was shared last was a copy and not the invitation.
  await handOff('invite', 'sms', 'opened');
  await handOff('invite', 'share', 'dismissed');
  await handOff('copy', 'share', 'shared');
  expect((await draft.now()).sent_at).toBeNull();
  expect(await handOff('invite', 'sms', 'confirmed')).toEqual({ success: true });
  expect((await draft.now()).sent_at).not.toBeNull();
  // The copy is kept in the history, although it didn't set `sent_at`.
  expect((await draft.events()).slice(-2)).toEqual(['handoff share', 'handoff sms']);
});

describe('cancelling', () => {
  const cancel = { action: 'cancel' };

  test('a sent contract is withdrawn, once, and its client told', async () => {
    const contract = await written();
    // A draft was never shown to the client, so there is nothing to withdraw.
    expect(await contract.act(cancel)).toMatchObject({ code: 'not_sendable' });
    // Without a channel, `send` makes no mail here. So the mail about the withdrawal is the only
    // one below.
    await contract.send();
    const told = { success: true, client_notice: 'sent', effective_end_date: null };
    expect(await contract.act(cancel, 'office')).toMatchObject(told);
    // The second request comes from another member and still gets the first answer, as the
    // contract is already cancelled by the business.
    expect(await contract.act(cancel)).toMatchObject(told);
    expect(contract.mails()).toMatchObject([{ body: expect.stringContaining('withdrew') }]);
    expect(await contract.now()).toMatchObject({ status: 'cancelled', cancelled_by: 'operator' });
    // If the repeated request had added events, these two would no longer be the last pair.
    expect((await contract.events()).slice(-2)).toEqual(['withdrawn', 'notification_sent email']);
  });

  test('a signed one ends after the agreed notice, and its season runs on', async () => {
    // The client has no address, so the cancelling must work without telling them.
    const contract = await written({}, { email: null });
    const plan = aSeasonalPlan({ client_id: contract.client.id });
    await backend.insert('seasonal_plans', [plan]);
    await contract.send();
    await contract.page({ action: 'accept', name: 'Gil Park' });
    // Set directly in the row. The action `link` would first compare the contract's terms with the
    // season, which doesn't matter here.
    await contract.change(`seasonal_plan_id = '${plan.id}'`);
    // Today and the 30 days of notice in the terms that `written` uses.
    const effective_end_date = daysFromNow(30);
    expect(await contract.act(cancel)).toMatchObject({ client_notice: 'none', effective_end_date });
    expect(await contract.now()).toMatchObject({ status: 'cancelled', effective_end_date });
    expect((await contract.events()).slice(-2)).toEqual(['ended', 'notification_skipped email']);
    const { rows } = await backend.regions.AU.db.query(
      `select billing_status from seasonal_plans where id = $1`,
      [plan.id],
    );
    // The contract has ended, but its season is still billed until the member decides about it.
    expect(rows).toEqual([{ billing_status: 'active' }]);
  });

  test('who withdraws a contract that was signed meanwhile ends no agreement', async () => {
    const contract = await written();
    await contract.send();
    await contract.page({ action: 'accept', name: 'Gil Park' });
    // The member's screen still showed the contract as sent when the client signed.
    expect(await contract.act({ ...cancel, expected_status: 'sent' })).toMatchObject({
      code: 'not_sendable',
    });
    expect((await contract.now()).status).toBe('signed');
    // Once the member knows that it is signed, the same action goes through.
    expect(await contract.act({ ...cancel, expected_status: 'signed' })).toMatchObject({ success: true });
  });

  test('an invitation that still waits for the mail service is dropped', async () => {
    const contract = await written();
    const busy = { status: 429, body: { statusCode: 429, name: 'daily_quota_exceeded' } };
    backend.faults.next(MAIL_SERVICE, busy);
    // The invitation is now waiting in the queue, and the client hasn't received it.
    expect(await contract.send('email')).toMatchObject({ email: 'queued' });
    await contract.act(cancel);
    // Makes every waiting mail old enough to be tried. Otherwise the invitation could be absent
    // only because its turn hadn't come.
    await backend.regions.AU.db.query(
      `update email_queue set created_at = created_at - interval '2 minutes'`,
    );
    await sendQueuedMails(backend);
    // Only the news of the withdrawal arrives. An invitation sent now would lead to a contract
    // that no longer stands.
    expect(contract.mails()).toMatchObject([{ body: expect.stringContaining('withdrew') }]);
  });

  test.each(['crew', 'stranger', 'nobody'] as const)('%s withdraws nothing', async (who) => {
    const contract = await written();
    await contract.send();
    // Only the failure is checked, whichever code each of them gets.
    expect((await contract.act(cancel, who)).success).toBe(false);
    expect((await contract.now()).status).toBe('sent');
  });
});

describe('linking', () => {
  // Stores a season for the client. `fields` come last, so that a test can override the values
  // given here.
  async function planned(client_id: string, fields: Partial<Row<'seasonal_plans'>> = {}) {
    const plan = aSeasonalPlan({
      client_id,
      service_type: 'Mowing',
      next_billing_date: '2025-02-01',
      ...fields,
    });
    await backend.insert('seasonal_plans', [plan]);
    return plan;
  }
  // Terms that agree with the season. What is taken from the plan has to come last, to replace the
  // general terms.
  const termsOf = (plan: Row<'seasonal_plans'>) => ({ ...someTerms(), ...termsFromPlan(plan) });

  test("a contract stands for its client's season if it says what the season does", async () => {
    const client = aClient();
    await backend.insert('clients', [client]);
    const plan = await planned(client.id);
    const contract = await written({ terms: termsOf(plan), client_id: client.id });
    const link = (plan_id: string) => contract.act({ action: 'link', plan_id });
    // A draft can't be linked with this action, even if its terms fit the season.
    expect(await link(plan.id)).toMatchObject({ code: 'not_sendable' });
    await contract.send();

    // Differs from the first season in its amounts only, so the price must be the single mismatch.
    const dearer = await planned(client.id, { monthly_amount_cents: 25_000, season_total_cents: 25_000 });
    expect(await link(dearer.id)).toMatchObject({ code: 'plan_mismatch', mismatches: ['price'] });
    // `written` also makes a client of its own, to whom this contract doesn't belong. A season of
    // theirs isn't found, though it is the same business.
    expect(await link((await planned(contract.client.id)).id)).toMatchObject({ code: 'not_found' });
    expect(await link(plan.id)).toEqual({ success: true });
    // Linking to the same season again is a success but, as checked below, adds no second event.
    expect(await link(plan.id)).toEqual({ success: true });
    expect((await contract.now()).seasonal_plan_id).toBe(plan.id);
    expect((await contract.events()).filter((event) => event === 'linked_plan')).toHaveLength(1);
  });

  test('a linked draft is held against its season before it goes, and a PDF can only be written for one', async () => {
    const draft = await written();
    const plan = await planned(draft.client.id);
    // Puts the season in directly, before the contract is sent. The version is moved on as well,
    // as with a real edit.
    await draft.change(`seasonal_plan_id = '${plan.id}', updated_at = updated_at + interval '0.5 s'`);
    // Reads the version anew each time, so that a refusal can't come from an outdated one.
    const send = async () =>
      draft.act({
        action: 'send',
        channel: 'share',
        expected_updated_at: (await draft.now()).updated_at,
      });
    // The general terms differ from the season's, and nothing is sent.
    expect(await send()).toMatchObject({ code: 'plan_mismatch' });
    // Replaces the terms with ones taken from the season, and the same request then succeeds.
    await backend.regions.AU.db.query('update contracts set terms = $1 where id = $2', [
      termsOf(plan),
      draft.contract.id,
    ]);
    expect(await send()).toMatchObject({ success: true });

    // The path starts with the owner's id, and the file is uploaded in the owner's name.
    const document_path = `${people.owner.id}/contracts/a.pdf`;
    const bucket = (await backend.clientFor('owner')).storage.from('contract-documents');
    await bucket.upload(document_path, 'the agreement', { contentType: 'application/pdf' });
    const upload = await written({ source: 'upload', document_path });
    // One season belongs to the uploaded contract's client, the other to the client of the first
    // draft.
    const [own, others] = [await planned(upload.client.id), await planned(draft.client.id)];
    const sendFor = async ({ id }: typeof own) => {
      await upload.change(`seasonal_plan_id = '${id}', updated_at = updated_at + interval '0.5 s'`);
      const { updated_at } = await upload.now();
      return upload.act({ action: 'send', channel: 'share', expected_updated_at: updated_at });
    };
    // The text of a PDF can't be compared with a season, but the client can. So a season of
    // another client is still refused.
    expect(await sendFor(others)).toMatchObject({ code: 'not_found' });
    expect(await sendFor(own)).toMatchObject({ success: true });
    // Once the PDF is sent, it can't be linked any more, not even to its own season, since nothing
    // shows that the two agree.
    expect(await upload.act({ action: 'link', plan_id: own.id })).toMatchObject({
      code: 'plan_unverifiable',
    });
  });

  test("it is linked to its own client's quotes alone", async () => {
    const contract = await written();
    const theirs = aClient({ user_id: people.stranger.id });
    await backend.insert('clients', [theirs]);
    const own = anInvoice({ client_id: contract.client.id, type: 'quote' });
    // An ordinary invoice of the right client, so only its type stands against it.
    const bill = anInvoice({ client_id: contract.client.id });
    const foreign = anInvoice({ user_id: people.stranger.id, client_id: theirs.id, type: 'quote' });
    await backend.insert('invoices', [own, bill, foreign]);
    const link = (quote_id: string) => contract.act({ action: 'link_quote', quote_id });
    // An invoice and another business's quote get the same answer, which doesn't tell whether such
    // a document exists.
    for (const { id } of [bill, foreign]) expect(await link(id)).toMatchObject({ code: 'not_found' });
    expect(await link(own.id)).toEqual({ success: true });
    expect((await contract.now()).origin_quote_id).toBe(own.id);
  });
});
