import { expect, test } from 'vitest';
import { mergeHistoryRows, parseHistoryPage } from './historyPage';

const row = { id: 'a', payment_status: 'paid', _historyKey: 'a', price: 60 } as const;
const none = { toInvoice: 0, owed: 0, paid: 0 };
const page = { rows: [row], counts: none, stats: none, totalCount: 1, profile: null, nextCursor: null };

test.each([
  ['51 rows', { rows: Array.from({ length: 51 }, () => row) }],
  ['a row without its key', { rows: [{ ...row, _historyKey: undefined }] }],
  ['half an item', { counts: { ...none, owed: 2.5 } }],
  ['no profile', { profile: undefined }],
  ['a list for a profile', { profile: [] }],
  ['a cursor without a proper day', { nextCursor: { date: '2025-3-01', id: 'a' } }],
])('a page with %s is refused', (_case, fault) => {
  expect(() => parseHistoryPage({ ...page, ...fault })).toThrow('invalid_invoice_history_response');
});

test('sums may have cents and be negative, and nothing of the reply is lost', () => {
  const reply = { ...page, stats: { ...none, owed: 2.5, paid: -1 } };
  expect(parseHistoryPage(reply)).toEqual(reply);
});

test('a row that comes again replaces the held one, and takes its new place', () => {
  const on = (id: string, _historyDate: string) => ({ ...row, id, _historyKey: id, _historyDate });
  const held = [on('c', '2025-03-03'), on('a', '2025-03-02')];
  const incoming = [on('b', '2025-03-02'), on('c', '2025-03-01')];
  expect(mergeHistoryRows(held, incoming)).toEqual([incoming[0], held[1], incoming[1]]);
});
