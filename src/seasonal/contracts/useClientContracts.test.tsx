import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { clearAllAuthCaches, setCachedBusinessId, setCachedRole, setCachedUserId } from '@/core/identity';
import { pause } from '@/core/net';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import { aClient, aContract } from '../../../tests/support/records';
import { useClientContracts } from './useClientContracts';

const backend = freshBackend();
const CONTRACTS = { path: '/rest/v1/contracts' };
const CHECK = { path: '/rest/v1/rpc/contracts_available' };

const [ada, ben] = [aClient(), aClient()];
const contract = aContract({ client_id: ada.id });

beforeAll(async () => {
  await backend.regions.AU.db.query(`update profiles set country = 'US' where id = $1`, [people.owner.id]);
  await backend.insert('clients', [ada, ben]);
  await backend.insert('contracts', [contract]);
  await signInApp(backend, 'owner');
});
beforeEach(() => {
  backend.faults.reset();
  clearAllAuthCaches();
  setCachedUserId(people.owner.id);
  setCachedBusinessId(people.owner.id);
  setCachedRole('admin');
});

async function opened(clientId = ada.id) {
  const { result, rerender } = renderHook((id: string) => useClientContracts(id), { initialProps: clientId });
  const seen = () => {
    const { refresh: _, contracts, ...state } = result.current;
    return { ...state, contracts: contracts.map(({ id }) => id) };
  };
  const settled = () => waitFor(() => expect(seen().loading).toBe(false));
  await settled();
  return { seen, rerender, settled, refresh: () => act(() => result.current.refresh()) };
}

const ADAS = {
  available: true,
  contracts: [contract.id],
  loading: false,
  loadFailed: false,
  hasBusinessContracts: true,
};

test("reads a client's contracts, and keeps them when a refresh fails", async () => {
  const { seen, refresh } = await opened();
  expect(seen()).toEqual(ADAS);

  backend.faults.next(CONTRACTS, { status: 500 });
  await refresh();
  expect(seen()).toEqual({ ...ADAS, loadFailed: true });
  backend.faults.next(CHECK, { status: 500 });
  await refresh();
  expect(seen()).toEqual({ ...ADAS, available: false, loadFailed: true });
  await refresh();
  expect(seen()).toEqual(ADAS);
});

test('a client without contracts tells whether the business has others', async () => {
  const { seen, rerender, settled } = await opened();
  backend.faults.reset();
  const late = backend.faults.next(CONTRACTS, 'stall');
  rerender(ben.id);
  expect(seen()).toMatchObject({ contracts: [], hasBusinessContracts: null });
  await waitFor(() => expect(backend.faults.requests(CONTRACTS)).toHaveLength(1));
  // Back at Ada, Ben's late answer must be ignored.
  rerender(ada.id);
  await waitFor(() => expect(seen()).toEqual(ADAS));
  late.release();
  await act(() => pause(100)); // until it has arrived
  expect(seen()).toEqual(ADAS);

  rerender(ben.id);
  await settled();
  await waitFor(() => expect(seen()).toEqual({ ...ADAS, contracts: [] }));
});

test('crew are offered none, and nothing is asked for them', async () => {
  setCachedRole('operator');
  expect((await opened()).seen().available).toBe(false);
  expect([...backend.faults.requests(CHECK), ...backend.faults.requests(CONTRACTS)]).toEqual([]);
});
