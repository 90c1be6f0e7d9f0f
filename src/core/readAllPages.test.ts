import { randomUUID } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import { type TestBackendClient, freshBackend } from '../../tests/support/backend';
import { aClient } from '../../tests/support/records';
import { type BackendClient, replaceBackendClient } from './backend/state';
import { compareTexts } from './compareTexts';
import { readAllPages } from './readAllPages';

const backend = freshBackend();
const CLIENTS = { method: 'GET', path: '/rest/v1/clients' };
const sql = (text: string) => backend.regions.AU.db.query(text);
let app: TestBackendClient;

beforeEach(async () => {
  backend.faults.reset();
  app = await backend.clientFor('owner');
  await sql(`delete from clients where name like 'Row%'`);
});

async function addRows(length: number): Promise<string[]> {
  const names = Array.from({ length }, (_, index) => `Row ${String(index).padStart(4, '0')}`);
  if (length)
    await backend.insert(
      'clients',
      names.map((name) => aClient({ id: randomUUID(), name })),
    );
  await sql('analyze clients'); // or the database takes the table for a small one, and deletes its rows slowly
  return names;
}

const query = () => app.from('clients').select('name').like('name', 'Row%').order('name');
const readNames = async (isWanted?: () => boolean) => {
  const rows = await readAllPages(query, {
    isWanted,
    pageRows: 1000,
    compare: (a, b) => compareTexts(a.name, b.name),
  });
  return rows.map(({ name }) => name);
};
const requestCount = () => backend.faults.requests(CLIENTS).length;

test.each([
  [0, 1],
  [1000, 1],
  [1001, 4],
  [4000, 7],
])('%i rows come whole and in order, in %i requests', async (length, requests) => {
  const names = await addRows(length);
  expect(await readNames()).toEqual(names);
  expect(requestCount()).toBe(requests);
});

test('rows that are added, removed and changed between two parts cost no other, and none comes twice', async () => {
  const names = await addRows(2100);
  const laterParts = backend.faults.next(CLIENTS, 'stall', { nth: 4, times: 1 });
  const reading = readNames();
  await expect.poll(requestCount, { timeout: 30_000 }).toBe(4);
  await sql(`update clients set name = 'Row 9999' where name = 'Row 0005';
    update clients set name = 'Row' where name = 'Row 2000';
    delete from clients where name = 'Row 1000';
    insert into clients (user_id, name) select user_id, 'Row 0000' from clients where name = 'Row 0001'`);
  laterParts.release();

  const read = await reading;
  const untouched = names.filter((name) => !/ (0000|0005|1000|2000)$/.test(name));
  expect(read.filter((name) => untouched.includes(name))).toEqual(untouched);
  for (const [before, after] of [
    ['Row 0005', 'Row 9999'],
    ['Row 2000', 'Row'],
  ])
    expect(read.filter((name) => name === before || name === after)).toHaveLength(1);
});

test('a failed part fails the whole, and none is asked for once nobody waits', async () => {
  await addRows(1001);
  await expect(readNames(() => requestCount() === 0)).rejects.toThrow('Nobody waits');
  expect(requestCount()).toBe(1);

  backend.faults.next(CLIENTS, { status: 500 }, { nth: 2 });
  await expect(readNames()).rejects.toMatchObject({ status: 500 });
});

test('a list that somebody else would go on reading fails', async () => {
  await addRows(1001);
  const first = backend.faults.next(CLIENTS, 'stall', { times: 1 });
  const reading = expect(readNames()).rejects.toThrow('Nobody waits');
  await expect.poll(requestCount).toBe(1);
  replaceBackendClient((await backend.clientFor('stranger')) as unknown as BackendClient, 'AU');
  first.release();
  await reading;
});
