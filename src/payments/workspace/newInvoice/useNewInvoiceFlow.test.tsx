import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { Temporal } from 'temporal-polyfill';
import { afterEach, expect, test } from 'vitest';
import type { Row } from '../../../../local/rows.ts';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { freshPhone } from '../../../../tests/support/freshPhone.ts';
import { aClient, aJob } from '../../../../tests/support/records.ts';
import { setCachedTzid } from '@/core/identity';
import { useNewInvoiceFlow } from './useNewInvoiceFlow';

const backend = freshBackend();
freshPhone(backend);
afterEach(cleanup);

function inHours(hours: number) {
  const start = Temporal.Now.plainDateTimeISO('UTC').add({ hours });
  return {
    scheduled_date: start.toPlainDate().toString(),
    start_time: start.toPlainTime().toString({ smallestUnit: 'minute' }),
  };
}

async function openPicker(visits: Partial<Row<'jobs'>>[]) {
  setCachedTzid('UTC');
  const client = aClient();
  await backend.insert('clients', [client]);
  await backend.insert(
    'jobs',
    visits.map((visit) => aJob({ client_id: client.id, ...visit })),
  );
  const { result: flow } = renderHook(() => useNewInvoiceFlow(() => {}));
  await act(flow.current.openPicker);
  return { flow, client, choose: () => flow.current.onClientChosen(client) };
}

test('tomorrow’s visit is offered, then last week’s, and typed lines go along', async () => {
  const { flow, client, choose } = await openPicker([
    { service_type: 'Last week', status: 'completed', ...inHours(-168) },
    { service_type: 'Too far ahead', ...inHours(49) },
    { service_type: 'Tomorrow', ...inHours(24) },
    { service_type: 'Paid', status: 'completed', payment_status: 'paid', ...inHours(-24) },
    { service_type: 'Paid ahead', ...inHours(2) },
  ]);
  await backend.insert('prepaid_balances', [
    { user_id: client.user_id, client_id: client.id, service_type: 'Paid ahead', total_visits: 2 },
  ]);
  await act(choose);
  expect(flow.current).toMatchObject({ wizardVisible: true, candidate: { service_type: 'Tomorrow' } });

  const lines = [{ id: 'typed', description: 'Tip fee', rate: 15, amount: 15 }];
  act(() => flow.current.useCandidate(lines));
  expect(flow.current.syntheticJob).toMatchObject({ service_type: 'Tomorrow', _preservedLines: lines });
  act(() => flow.current.dismissCandidate(lines));
  expect(flow.current.candidate?.service_type).toBe('Last week');
  act(() => flow.current.dismissCandidate([]));
  expect(flow.current).toMatchObject({
    candidateDismissed: true,
    syntheticJob: { _isStandaloneInvoice: true, _preservedLines: lines },
  });
});

test('finished visits that the invoice leaves unbilled are pointed out, those to come are not', async () => {
  const { flow, choose } = await openPicker([
    { service_type: 'Tomorrow', ...inHours(24) },
    { service_type: 'Yesterday', status: 'completed', ...inHours(-24) },
    { service_type: 'Last week', status: 'completed', ...inHours(-168) },
  ]);
  const takeNext = () => {
    act(() => flow.current.dismissCandidate([]));
    act(() => flow.current.useCandidate([]));
    return [flow.current.candidate?.service_type, flow.current.leavesVisits];
  };
  await act(choose);
  expect(flow.current.leavesVisits).toBe(true);
  expect(takeNext()).toEqual(['Yesterday', true]);

  const { rows } = await backend.regions.AU.db.query(
    `update jobs set payment_status = 'no_invoice' where service_type = 'Yesterday' returning id`,
  );
  expect(rows).toHaveLength(1);
  await act(choose);
  expect(takeNext()).toEqual(['Last week', false]);
});

test('a failed lookup still opens the wizard, without an offer', async () => {
  const { flow, choose } = await openPicker([inHours(24)]);
  backend.faults.next({ path: '/rest/v1/prepaid_balances' }, { status: 400, body: { code: 'XX000' } });
  await act(choose);
  expect(flow.current).toMatchObject({ wizardVisible: true, pickerVisible: false, candidate: null });
});

test('a lookup that answers after the picker was closed opens nothing', async () => {
  const { flow, choose } = await openPicker([inHours(24)]);
  backend.faults.next({ path: '/rest/v1/prepaid_balances' }, 'stall', { ms: 300 });
  let lookup: Promise<void>;
  act(() => void (lookup = choose()));
  await waitFor(() => expect(flow.current.matching).toBe(true));
  act(flow.current.closePicker);
  await act(() => lookup);
  expect(flow.current).toMatchObject({ wizardVisible: false, pickerVisible: false });
});
