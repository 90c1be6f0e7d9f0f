import { beforeAll, expect, test, vi } from 'vitest';
import { runJobs, sendRequests, tellSecrets } from '../../../local/scheduler.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { connectMailbox } from '../../../tests/support/mailboxes.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';

const backend = freshBackend();
const us = () => backend.regions.US;
const { stranger } = people;
beforeAll(() => tellSecrets(us()));

const BUCKETS = ['contract-documents', 'expense-receipts', 'job-photos', 'logos'];

/** A file in each bucket, each in a folder of its kind. */
async function upload(who: PersonName) {
  const { storage } = await backend.clientFor(who, 'US');
  const type = (bucket: string) => (bucket === 'contract-documents' ? 'application/pdf' : 'image/jpeg');
  for (const bucket of BUCKETS) {
    const file = new Blob(['file'], { type: type(bucket) });
    const { error } = await storage.from(bucket).upload(`${people[who].id}/contracts/1`, file);
    expect(error).toBeNull();
  }
}

const files = async () =>
  (
    await us().db.query(
      `select bucket_id, split_part(name, '/', 1) as business from storage.objects order by 1`,
    )
  ).rows;
const left = async () => (await us().db.query('select tried_at from deleted_businesses')).rows;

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
  const app = await backend.clientFor('owner', 'US');
  await app.rpc('delete_user_account', { p_reason: 'closing', p_details: 'Moving away' }).throwOnError();
  await sendRequests(us());
  const neighbours = BUCKETS.map((bucket_id) => ({ bucket_id, business: stranger.id }));
  await vi.waitFor(async () => expect(await files()).toEqual(neighbours), 10_000);
  await vi.waitFor(() =>
    expect(backend.faults.requests({ path: /revoke$/ })).toMatchObject([{ status: 200 }]),
  );
  expect(us().banks.accounts()).toHaveLength(1);

  const tryAgain = async () => {
    await us().db.query(`update deleted_businesses set tried_at = now() - interval '61 minutes'`);
    await runJobs(us(), new Date());
    await sendRequests(us());
  };
  backend.faults.reset();
  backend.faults.next({ path: /revoke$/ }, { status: 503 });
  await tryAgain();
  await vi.waitFor(() => expect(us().banks.accounts()).toEqual([]), 10_000);
  await vi.waitFor(() => expect(backend.faults.requests({ path: /revoke$/ })).toHaveLength(1), 10_000);
  expect(await left()).toHaveLength(1);

  await tryAgain();
  await vi.waitFor(async () => expect(await left()).toEqual([]), 10_000);
  expect(backend.faults.requests({ path: /revoke$/ })).toHaveLength(2);
});
