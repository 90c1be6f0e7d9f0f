import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { aClient } from '../../../tests/support/records.ts';
import { setCachedBusinessId } from '@/core/identity';
import { getCachedClients } from '@/core/offline/caches';
import { updateClientOffline } from '@/core/offline/writers';
import { NO_LISTS } from '../clientLists';
import { loadClients } from './loadClients';

const backend = freshBackend();
freshPhone(backend);

const CLIENTS = { method: 'GET', path: '/rest/v1/clients' };

async function load(isNewest = () => true) {
  const found = { lists: { ...NO_LISTS }, unknown: {} };
  await loadClients(({ lists, unknown }) => {
    Object.assign(found.lists, lists);
    Object.assign(found.unknown, unknown);
  }, isNewest);
  return found;
}

test('a long list is read whole, and a failed page leaves the phone’s copy as it was', async () => {
  await backend.insert(
    'clients',
    Array.from({ length: 5100 }, () => aClient({ id: randomUUID(), name: 'Same Name' })),
  );
  const { clients } = (await load()).lists;
  expect(new Set(clients.filter(({ name }) => name === 'Same Name').map(({ id }) => id)).size).toBe(5100);

  // The first two requests are the first pages of the list and of the archive.
  backend.faults.next(CLIENTS, 'cut', { nth: 3, times: Infinity });
  const { lists, unknown } = await load();
  expect(lists.clients).toEqual(clients);
  expect(unknown).toMatchObject({ clients: true, owing: false, autopay: false });
});

test('a client whose change waits is listed with it, at the end', async () => {
  const abe = aClient({ name: 'Abe' });
  await backend.insert('clients', [abe, aClient({ name: 'Zed' })]);
  await load();
  await updateClientOffline(abe.id, { phone: '0412 555 299' });
  expect((await load()).lists.clients.at(-1)).toMatchObject({ name: 'Abe', phone: '0412 555 299' });
});

test('a load that another has overtaken writes nothing', async () => {
  const slow = backend.faults.next(CLIENTS, 'late-answer', { times: Infinity });
  await backend.insert('clients', [aClient()]);
  let isNewest = true;
  const loading = load(() => isNewest);
  await vi.waitUntil(() => backend.faults.requests(CLIENTS).length, 10_000);
  isNewest = false;
  slow.release();
  await loading;
  expect(await getCachedClients()).toEqual([]);
});

test('no read waits for another', async () => {
  const slow = backend.faults.next({ method: 'GET', path: /^\/rest/ }, 'stall', { times: Infinity });
  const loading = load();
  await vi.waitUntil(() => backend.faults.requests({ method: 'GET', path: /^\/rest/ }).length === 5, 8000);
  slow.release();
  expect((await loading).unknown).toEqual({ clients: false, archived: false, owing: false, autopay: false });
});

test('without a business nothing is known', async () => {
  setCachedBusinessId(null);
  expect((await load()).unknown).toEqual({ clients: true, archived: true, owing: true, autopay: true });
  expect(backend.faults.requests(CLIENTS)).toEqual([]);
});
