import { backgroundWork } from '../../../local/functions.ts';
import { beforeAll, expect, test, vi } from 'vitest';
import type { Region } from '../../../local/region.ts';
import { runCronJobs, sendRequests, storeSecrets } from '../../../local/scheduler.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { ALL_TRIES, follow, setBusiness } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { connectMailbox } from '../../../tests/support/mailboxes.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { aClient } from '../../../tests/support/records.ts';

const backend = freshBackend();
const us = () => backend.regions.US;
const { stranger } = people;
beforeAll(async () => {
  await storeSecrets(us());
  await storeSecrets(backend.regions.AU);
});

const BUCKETS = ['contract-documents', 'expense-receipts', 'job-photos', 'logos'];

async function upload(who: PersonName) {
  const { storage } = await backend.clientFor(who, 'US');
  const type = (bucket: string) => (bucket === 'contract-documents' ? 'application/pdf' : 'image/jpeg');
  for (const bucket of BUCKETS) {
    const file = new Blob(['file'], { type: type(bucket) });
    const name = bucket === 'logos' ? 'logo.jpg' : 'contracts/1';
    const { error } = await storage.from(bucket).upload(`${people[who].id}/${name}`, file);
    expect(error).toBeNull();
  }
}

const files = async () =>
  (
    await us().db.query(
      `select bucket_id, split_part(name, '/', 1) as business from storage.objects order by 1`,
    )
  ).rows;
const left = async (region: Region) =>
  (await backend.regions[region].db.query('select tried_at from deleted_businesses')).rows;

async function deleteAccount(who: PersonName, region: Region) {
  const app = await backend.clientFor(who, region);
  await app.rpc('delete_user_account', { p_reason: 'closing', p_details: 'Moving away' }).throwOnError();
  await sendRequests(backend.regions[region]);
}
async function tryAgain(region: Region) {
  const { db } = backend.regions[region];
  await db.query(`update deleted_businesses set tried_at = now() - interval '61 minutes'`);
  await runCronJobs(backend.regions[region], new Date('2026-03-02T06:05Z'));
  await sendRequests(backend.regions[region]);
}

test('a deletion takes files along, and access to the bank and the mailbox', async () => {
  await upload('owner');
  await upload('stranger');
  await connectMailbox(backend, 'gmail', { region: 'US' });
  const bank = (body: object) => callFunction(backend, 'owner', 'bank-feed-link', body, 'US');
  const { session_id } = await bank({ action: 'session' });
  await us().banks.choose(session_id);
  expect((await bank({ action: 'complete', session_id })).connections).toHaveLength(1);

  // The first attempt doesn't reach the card processor, through which the bank was linked.
  backend.faults.next({ path: /financial_connections/ }, { status: 500 }, { times: Infinity });
  await deleteAccount('owner', 'US');
  const neighbours = BUCKETS.map((bucket_id) => ({ bucket_id, business: stranger.id }));
  await vi.waitFor(async () => expect(await files()).toEqual(neighbours), 10_000);
  await vi.waitFor(() =>
    expect(backend.faults.requests({ path: /revoke$/ })).toMatchObject([{ status: 200 }]),
  );
  await backgroundWork();
  expect(us().banks.accounts()).toHaveLength(1);

  backend.faults.reset();
  backend.faults.next({ path: /revoke$/ }, { status: 503 });
  await tryAgain('US');
  await vi.waitFor(() => expect(us().banks.accounts()).toEqual([]), 10_000);
  await vi.waitFor(() => expect(backend.faults.requests({ path: /revoke$/ })).toHaveLength(1), 10_000);
  await backgroundWork();
  expect(await left('US')).toHaveLength(1);

  await tryAgain('US');
  await vi.waitFor(async () => expect(await left('US')).toEqual([]), 10_000);
  expect(backend.faults.requests({ path: /revoke$/ })).toHaveLength(2);
});

test('a deletion ends what clients have saved at the card processor, and our access to a linked account', async () => {
  const { cards } = backend.regions.AU;
  const { accounts, ledger } = cards;
  const linked = accounts.redeem(accounts.grant('AU'))!;
  await accounts.requestCapability(linked, 'payto_payments');
  await setBusiness(backend, {
    stripe_account_id: linked,
    stripe_onboarded: true,
    stripe_bank_debits: ['payto'],
  });
  const clients = [aClient(), aClient(), aClient()];
  await backend.insert('clients', clients);
  for (const { id: clientId } of clients.slice(1)) {
    const { url } = await callFunction(backend, 'owner', 'stripe-create-setup-link', { clientId });
    await cards.finishPage(await follow(url), 'payto');
  }
  const state = () => ({
    customers: ledger.list('customer').map(({ deleted = false }) => deleted),
    mandates: ledger.list('mandate').map(({ status }) => status),
  });
  expect(state()).toEqual({ customers: [false, false], mandates: ['active', 'active'] });

  backend.faults.reset();
  const [method] = ledger.list('payment_method');
  backend.faults.next({ path: new RegExp(`/${method!.id}/detach$`) }, { status: 500 }, ALL_TRIES);
  await deleteAccount('owner', 'AU');
  await vi.waitFor(() => expect(() => accounts.get(linked)).toThrow(/does not have access/), 10_000);
  await vi.waitFor(() => expect(state().customers).toContain(true), 10_000);
  expect(state().customers).toContain(false);
  await tryAgain('AU');
  await vi.waitFor(async () => expect(await left('AU')).toEqual([]), 10_000);
  expect(state()).toEqual({ customers: [true, true], mandates: ['inactive', 'inactive'] });
});

test('an account that we opened, or that another business has linked too, stays', async () => {
  const { cards, db } = backend.regions.UK;
  const { accounts } = cards;
  const shared = accounts.redeem(accounts.grant('GB'))!;
  const opened = accounts.open('GB', []).id;
  const take = (id: string, who: PersonName) =>
    db.query('update profiles set stripe_account_id = $1 where id = $2', [id, people[who].id]);
  await take(shared, 'owner');
  await take(shared, 'stranger');
  await storeSecrets(backend.regions.UK);
  await deleteAccount('owner', 'UK');
  await vi.waitFor(async () => expect(await left('UK')).toEqual([]), 10_000);
  await take(opened, 'stranger');
  await deleteAccount('stranger', 'UK');
  await vi.waitFor(async () => expect(await left('UK')).toEqual([]), 10_000);
  expect([accounts.get(shared).id, accounts.get(opened).id]).toEqual([shared, opened]);
});

test('a photo that was on its way during the deletion is not left behind', async () => {
  const bucket = (await backend.clientFor('stranger')).storage.from('job-photos');
  // The storage reads this after it has accepted the upload.
  const photo = new ReadableStream(
    {
      async pull(stream) {
        await deleteAccount('stranger', 'AU');
        await vi.waitFor(async () => expect(await left('AU')).toEqual([]), 10_000);
        stream.enqueue(new Uint8Array(9));
        stream.close();
      },
    },
    { highWaterMark: 0 },
  );
  const path = `${stranger.id}/late/1.jpg`;
  expect((await bucket.upload(path, photo, { contentType: 'image/jpeg' })).error?.statusCode).toBe('403');
  const { rows } = await backend.regions.AU.db.query('select from storage.objects where name = $1', [path]);
  expect(rows).toEqual([]);
});
