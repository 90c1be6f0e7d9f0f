import { beforeEach, expect, test } from 'vitest';
import { type Client, freshBackend } from '../../tests/support/backend';
import { aClient } from '../../tests/support/records';
import { readAllPages } from './readAllPages';

const backend = freshBackend();
const CLIENTS = { method: 'GET', path: '/rest/v1/clients' };
const nameOf = (index: number) => `Row ${String(index).padStart(4, '0')}`;
const sql = (text: string) => backend.regions.AU.db.query(text);
let app: Client;

beforeEach(async () => {
  backend.faults.reset();
  app = await backend.clientFor('owner');
  await sql(`delete from clients where name like 'Row%'`);
});

async function addRows(length: number): Promise<string[]> {
  const names = Array.from({ length }, (_, index) => nameOf(index));
  if (length)
    await backend.insert(
      'clients',
      names.map((name) => aClient({ name })),
    );
  return names;
}

const query = () => app.from('clients').select('name').like('name', 'Row%').order('name');
const readNames = async (isWanted?: () => boolean) =>
  (await readAllPages(query, { isWanted, pageRows: 1000 })).map(({ name }) => name);
const requestCount = () => backend.faults.requests(CLIENTS).length;

test.each([
  [0, 1],
  [1000, 1],
  [1001, 2],
  [1999, 3],
])('%i rows come whole and in order, in %i requests', async (length, requests) => {
  const names = await addRows(length);
  expect(await readNames()).toEqual(names);
  expect(requestCount()).toBe(requests);
});

test.each([
  ['removed', `delete from clients where name = 'Row 0005'`],
  ['added', `insert into clients (user_id, name) select user_id, 'Row' from clients where name = 'Row 0005'`],
])('later pages come side by side, and a row that is %s meanwhile costs no other', async (_case, change) => {
  await addRows(2100);
  const laterPages = backend.faults.next(CLIENTS, 'stall', { nth: 2, times: 2 });
  const reading = readNames();
  await expect.poll(requestCount, { timeout: 30_000 }).toBe(3);
  await sql(change);
  laterPages.release();

  const stored = await query().throwOnError();
  expect(await reading).toEqual(stored.data.map(({ name }) => name));
});

test('a failed page fails the whole, and no page is asked for once nobody waits', async () => {
  await addRows(1001);
  await expect(readNames(() => requestCount() === 0)).rejects.toThrow('Nobody waits');
  expect(requestCount()).toBe(1);

  backend.faults.next(CLIENTS, { status: 500 }, { nth: 2 });
  await expect(readNames()).rejects.toMatchObject({ status: 500 });
});
