import 'fake-indexeddb/auto';
import { randomUUID } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import { signInApp } from '../../tests/support/app';
import { freshBackend } from '../../tests/support/backend';
import { people } from '../../tests/support/people';
import { anExpense } from '../../tests/support/records';
import {
  acceptExpense,
  addExpense,
  changeExpense,
  ExpenseNotUpdatedError,
  isEmailAlreadyCounted,
  setExpenseCategory,
} from './expenseData';
import type { NewExpense } from './types';

const backend = freshBackend();
const { owner, stranger } = people;
const writes = () => backend.faults.requests({ path: '/rest/v1/expenses' });

const filledIn = (fields: Partial<NewExpense> = {}) => ({
  id: randomUUID(),
  user_id: owner.id,
  description: 'Trimmer line',
  vendor: 'Greenline Mowers',
  amount: 22,
  gst_code: 'gst',
  gst_amount: 2,
  gst_included: true,
  date_incurred: '2025-01-06',
  ...fields,
});

async function stored(id: string) {
  const { rows } = await backend.regions.AU.db.query('select * from expenses where id = $1', [id]);
  return rows[0];
}

beforeEach(async () => {
  await signInApp(backend, 'owner');
  backend.faults.reset();
});

test('an expense whose answer got lost counts once, as it was saved last', async () => {
  const form = filledIn();
  backend.faults.next({ method: 'POST', path: '/rest/v1/expenses' }, 'lost-answer');
  await expect(addExpense(form)).rejects.toThrow();
  await addExpense({ ...form, amount: 33, gst_amount: 3 });

  const { rows } = await backend.regions.AU.db.query('select amount from expenses where vendor = $1', [
    form.vendor,
  ]);
  expect(rows).toEqual([{ amount: '33.00' }]);
});

const olderBackend = { status: 400, body: { code: 'PGRST204', message: 'The column is missing' } };

test('an older backend stores what it knows, and is asked at most twice', async () => {
  const form = filledIn();
  backend.faults.next({ method: 'POST', path: '/rest/v1/expenses' }, olderBackend);
  await addExpense(form);
  expect(await stored(form.id)).toMatchObject({ description: 'Trimmer line', vendor: null, gst_code: null });

  backend.faults.reset();
  backend.faults.next({ method: 'PATCH' }, olderBackend, { times: Infinity });
  await expect(changeExpense(anExpense(form), { amount: 23 })).rejects.toMatchObject({ code: 'PGRST204' });
  expect(writes()).toHaveLength(2);
});

test('a change of an expense that is gone, or of another business, is no success', async () => {
  const foreign = anExpense({ user_id: stranger.id });
  await backend.insert('expenses', [foreign]);
  const changes = [
    () => addExpense(filledIn({ id: foreign.id })),
    () => setExpenseCategory(foreign.id, stranger.id, 'supplies'),
    () => acceptExpense(foreign.id, owner.id),
  ];
  for (const change of changes) await expect(change()).rejects.toThrow(ExpenseNotUpdatedError);
  expect(await stored(foreign.id)).toMatchObject({ description: 'Mower fuel', user_id: stranger.id });
});

test('a category can be taken away by hand', async () => {
  const expense = anExpense({ category_source: 'rule' });
  await backend.insert('expenses', [expense]);
  await setExpenseCategory(expense.id, owner.id, null);
  expect(await stored(expense.id)).toMatchObject({ category: null, category_source: 'user' });
});

test('of one e-mail a single part can be accepted', async () => {
  const parts = [1, 2].map(() => anExpense({ email_id: 'mail-1', needs_review: true }));
  await backend.insert('expenses', parts);
  const [text, invoice] = parts.map(({ id }) => id) as [string, string];
  await acceptExpense(text, owner.id);
  await expect(acceptExpense(invoice, owner.id)).rejects.toSatisfy(isEmailAlreadyCounted);
  expect(await stored(text)).toMatchObject({ needs_review: false });
  expect(await stored(invoice)).toMatchObject({ needs_review: true });
});
