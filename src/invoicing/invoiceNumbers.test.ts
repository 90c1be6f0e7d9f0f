/*
 * Checks the numbering of invoices and quotes against a real table, because the rules depend on
 * its unique keys and on how the query treats null. The phone's `getNextInvoiceNumber` and the
 * server's own function have to agree on the next number. Saves that run at once have to end up
 * with different ones.
 */
import { beforeEach, expect, test } from 'vitest';
import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { freshBackend } from '../../tests/support/backend';
import { freshPhone } from '../../tests/support/freshPhone';
import { people } from '../../tests/support/people';
import { anInvoice } from '../../tests/support/records';
import { getNextInvoiceNumber, makeShareToken, withInvoiceNumber } from './invoiceNumbers';

const backend = freshBackend();
freshPhone(backend);
const business = people.owner.id;

beforeEach(async () => {
  // Rows left by an earlier test would raise the highest number, and the tests expect to start
  // from 1000.
  await backend.regions.AU.db.query('delete from invoices');
});

// Null and 0 don't count as numbers. 2,000,000,000 is at the limit and is skipped, so 1487 is the
// highest and 1488 follows.
test.each([
  ['the first', [], 1000],
  ['after documents without a number', [null, 0], 1000],
  ['past one without a number', [1487, null, 1200], 1488],
  ['past one that was never counted to', [1487, 2_000_000_000], 1488],
])('the next number, for a phone and for the server: %s', async (_case, numbers, next) => {
  const quotes = numbers.map((invoice_number) => anInvoice({ type: 'quote', invoice_number }));
  // The stranger's 9000 must not matter: each business counts for itself.
  await backend.insert('invoices', [
    ...quotes,
    anInvoice({ user_id: people.stranger.id, invoice_number: 9000 }),
  ]);
  expect(await getNextInvoiceNumber(business)).toBe(next);

  // Asking for the number didn't reserve it, so the server's draft must get the same one.
  const { db } = backend.regions.AU;
  const draft = anInvoice({ status: 'draft' });
  await db.query('select private.add_drafts($1)', [JSON.stringify([draft])]);
  const { rows } = await db.query('select invoice_number from invoices where id = $1', [draft.id]);
  expect(rows).toEqual([{ invoice_number: next }]);
});

test('a failed read gives no number', async () => {
  // The fault lasts, so that repeated reads fail too. Falling back to 1000 here would hide the
  // failure.
  backend.faults.next({ path: '/rest/v1/invoices' }, 'cut', { times: Infinity });
  await expect(getNextInvoiceNumber(business)).rejects.toThrow(/fetch/i);
});

test('documents that are saved at once get a number each, and no other clash is tried again', async () => {
  const save = (share_token: string) =>
    withInvoiceNumber(business, async (invoice_number) => {
      await dataOf(getClient().from('invoices').insert({ user_id: business, invoice_number, share_token }));
      return invoice_number;
    });
  // All three may read 1000 first. A save loses a number only to one of the other two, so it needs
  // at most three of its five tries.
  expect(new Set(await Promise.all(['a', 'b', 'c'].map(save)))).toEqual(new Set([1000, 1001, 1002]));

  backend.faults.reset();
  // Token "a" is taken. That is a duplicate key as well, but a new number wouldn't help, so one
  // request is all.
  await expect(save('a')).rejects.toThrow('share_token');
  expect(backend.faults.requests({ method: 'POST', path: '/rest/v1/invoices' })).toHaveLength(1);
});

test('a share token is 32 hex digits', () => {
  expect(makeShareToken()).toMatch(/^[0-9a-f]{32}$/);
});
