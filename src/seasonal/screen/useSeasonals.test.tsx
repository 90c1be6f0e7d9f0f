import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import { aClient, aJob, anInvoice, aSeasonalPlan } from '../../../tests/support/records';
import { setCachedBusinessId } from '@/core/identity';
import { useSeasonals } from './useSeasonals';

const backend = freshBackend();

const [ada, ben] = [aClient({ name: 'Ada' }), aClient({ name: 'Ben' })];

beforeEach(async () => {
  // A truncate could deadlock with requests of the last test.
  await waitFor(() => expect(backend.faults.requests().every(({ status }) => status)).toBe(true));
  await backend.regions.AU.db.query('truncate clients cascade');
  await backend.insert('clients', [ada, ben]);
  await signInApp(backend, 'owner');
  setCachedBusinessId(people.owner.id);
  backend.faults.reset();
});

async function open(...args: Parameters<typeof useSeasonals>) {
  const { result } = renderHook(() => useSeasonals(...args));
  await waitFor(() => expect(result.current.loading).toBe(false));
  return result;
}

const asked = () => backend.faults.requests({ path: /^.rest/ }).length;

test('a season comes with its client, quote, bills and visits, but without those that were deleted', async () => {
  // Damaged terms keep the quote out of the offers, but its plan still shows the quote's number.
  const quote = anInvoice({
    type: 'quote',
    client_id: ada.id,
    invoice_number: 12,
    quote_meta: { type: 'seasonal' },
  });
  const plan = aSeasonalPlan({ client_id: ada.id, origin_quote_id: quote.id });
  const ofPlan = { client_id: ada.id, seasonal_plan_id: plan.id };
  const [visit, bill] = [aJob(ofPlan), anInvoice({ ...ofPlan, installment_number: 1 })];
  await backend.insert('invoices', [quote]);
  await backend.insert('seasonal_plans', [plan, aSeasonalPlan({ client_id: ben.id })]);
  await backend.insert('jobs', [visit, aJob({ ...ofPlan, archived: true })]);
  await backend.insert('invoices', [bill]);
  const usable = { merchant_id: people.owner.id, platform_customer_id: 'c', platform_payment_method_id: 'm' };
  await backend.insert('payment_authorities', [
    { ...usable, client_id: ada.id, is_paused: true },
    { ...usable, client_id: ben.id, platform_payment_method_id: null },
  ]);

  const { agreements } = (await open()).current;
  expect(agreements).toHaveLength(2);
  expect(agreements.find(({ key }) => key === plan.id)).toMatchObject({
    client: { name: 'Ada' },
    quoteNumber: 12,
    visits: [{ id: visit.id }],
    bills: [{ id: bill.id, total_amount: 60 }],
    autoPay: 'paused',
  });

  const ofBen = (await open(ben.id)).current;
  expect(ofBen.agreements).toMatchObject([{ clientId: ben.id, autoPay: null }]);
});

test('400 seasons take as many requests as 3', async () => {
  const add = (count: number) =>
    backend.insert(
      'seasonal_plans',
      Array.from({ length: count }, () => aSeasonalPlan({ client_id: ada.id })),
    );
  await add(3);
  const { current } = await open();
  const [few, requests] = [current.agreements.length, asked()];
  await add(397);
  backend.faults.reset();
  expect([few, (await open()).current.agreements.length]).toEqual([3, 400]);
  expect(asked()).toBe(requests);
});

test('a failed refresh keeps what was there, and AutoPay alone never fails a load', async () => {
  backend.faults.next({ path: '/rest/v1/seasonal_plans' }, { status: 400 });
  const seasonals = await open();
  expect(seasonals.current).toMatchObject({ loadFailed: true, loadedOnce: false });

  await backend.insert('seasonal_plans', [aSeasonalPlan({ client_id: ada.id })]);
  backend.faults.next({ path: '/rest/v1/payment_authorities' }, { status: 400 });
  await act(() => seasonals.current.refresh());
  expect(seasonals.current).toMatchObject({ loadFailed: false, loadedOnce: true, agreements: [{}] });

  const held = backend.faults.next({ path: '/rest/v1/seasonal_plans' }, 'stall');
  backend.faults.next({ path: '/rest/v1/invoices' }, { status: 400 });
  act(() => void seasonals.current.refresh({ pull: true }));
  expect(seasonals.current.refreshing).toBe(true);
  held.release();
  await waitFor(() => expect(seasonals.current.refreshing).toBe(false));
  expect(seasonals.current).toMatchObject({ loadFailed: true, loadedOnce: true, agreements: [{}] });
});

test('nothing is read for a member who may not see the seasons', async () => {
  expect((await open(undefined, false)).current).toMatchObject({ loadFailed: false, loadedOnce: false });
  expect(asked()).toBe(0);
});
