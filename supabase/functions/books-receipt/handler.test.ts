import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';
import { anExpense } from '../../../tests/support/records.ts';
import { signInOnSite } from '../../../tests/support/site.ts';
import type { ReceiptAnswer, ReceiptRequest } from './wire.ts';

const backend = freshBackend();
const business = people.owner.id;

test('an accountant opens the receipts of the business that has invited them, and no other files', async () => {
  const { db, url } = backend.regions.AU;
  await db.query(
    `insert into accountant_links (user_id, accountant_email) values ($1, 'pat@books.example')`,
    [business],
  );
  const receipt = `${business}/receipts/1.txt`;
  const bucket = (await backend.clientFor('owner')).storage.from('expense-receipts');
  expect((await bucket.upload(receipt, 'Fuel 50.00')).error).toBeNull();
  const own = anExpense({ receipt_url: receipt });
  const held = anExpense({ receipt_url: receipt, needs_review: true });
  const foreign = anExpense({ user_id: people.stranger.id, receipt_url: receipt });
  const strangers = `${people.stranger.id}/receipts/1.txt`;
  const theirBucket = (await backend.clientFor('stranger')).storage.from('expense-receipts');
  expect((await theirBucket.upload(strangers, 'SECRET')).error).toBeNull();
  const posing = [strangers, `${business}/../${strangers}`, `${business}/%2E%2e/${strangers}`].map(
    (receipt_url) => anExpense({ receipt_url }),
  );
  await backend.insert('expenses', [own, held, foreign, ...posing]);

  async function open(request: ReceiptRequest, email = 'pat@books.example'): Promise<ReceiptAnswer> {
    const headers = await signInOnSite(backend, email);
    const body = JSON.stringify(request);
    return (await fetch(`${url}/functions/v1/books-receipt`, { method: 'POST', headers, body })).json();
  }
  const opened = await open({ business, expense: own.id });
  expect(opened).toMatchObject({ success: true });
  expect(await (await fetch((opened as { link: string }).link)).text()).toBe('Fuel 50.00');

  for (const { id } of [held, foreign, ...posing])
    expect(await open({ business, expense: id })).toMatchObject({ code: 'not_found' });
  expect(await open({ business: people.stranger.id, expense: foreign.id })).toMatchObject({
    code: 'access_denied',
  });
  expect(await open({ business, expense: own.id }, 'bo@books.example')).toMatchObject({
    code: 'access_denied',
  });
});
