import { beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost, type DialogRequest } from '@/core/dialogs';
import type { Row } from '../../../local/rows';
import { day, visitsOf } from '../../../supabase/tests/visits';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { aClient, aJob, anInvoice, aSeasonalPlan } from '../../../tests/support/records';
import { deleteVisit } from './deleteVisit';

const backend = freshBackend();
const phone = freshPhone(backend);
const onDeleting = vi.fn();
let request: DialogRequest | undefined;
let answer: unknown;

beforeEach(() => {
  request = undefined;
  onDeleting.mockClear();
  __registerDialogHost(async (question) => {
    request = question;
    return answer;
  });
});

const remaining = async ({ client_id }: Row<'jobs'>) =>
  (await visitsOf(backend.regions.AU.db, client_id)).length;

test('a visit of a series goes alone or with all that follow, a done one alone', async () => {
  const weekly = { frequency: 'Weekly', scheduled_date: day(0) };
  const first = await phone.job(weekly);
  const booked = await remaining(first);
  answer = null;
  expect(await deleteVisit(first, onDeleting)).toBe(false);
  expect(onDeleting).not.toHaveBeenCalled();
  answer = 0;
  expect(await deleteVisit(first, onDeleting)).toBe(true);
  const [second] = await visitsOf(backend.regions.AU.db, first.client_id);
  expect(second!.scheduled_date).toBe(day(7));
  expect(await remaining(first)).toBeGreaterThanOrEqual(booked - 1);
  answer = 1;
  expect(await deleteVisit(second!, onDeleting)).toBe(true);
  expect(await remaining(first)).toBe(0);

  const done = await phone.job({ ...weekly, status: 'completed' });
  answer = true;
  expect(await deleteVisit(done, onDeleting)).toBe(true);
  expect(request).toMatchObject({
    kind: 'confirm',
    message: 'This job will be removed from your run sheet.',
  });
});

test('what a deletion leaves behind is told', async () => {
  answer = true;
  const paid = await phone.job({ payment_status: 'prepaid' });
  expect(await deleteVisit(paid, onDeleting)).toBe(false);

  const invoice = anInvoice();
  await backend.insert('invoices', [invoice]);
  const billed = await phone.job({ invoice_id: invoice.id, payment_status: 'invoiced' });
  await phone.job({ invoice_id: invoice.id, payment_status: 'invoiced' });
  expect(await deleteVisit(billed, onDeleting)).toBe(true);

  const unreached = await phone.job();
  backend.faults.next({ at: 'AU', path: /archive_job/ }, 'cut', { times: Infinity });
  expect(await deleteVisit(unreached, onDeleting)).toBe(false);
  expect(phone.toasts).toEqual([
    expect.stringMatching('^This job has been paid'),
    expect.stringMatching('its invoice bills other work too'),
    expect.stringMatching(/connection|signal/i),
  ]);
});

test('a visit of a season that bills is skipped instead, unless it is billed', async () => {
  const client = aClient();
  await backend.insert('clients', [client]);
  const plan = aSeasonalPlan({ client_id: client.id });
  await backend.insert('seasonal_plans', [plan]);
  const visit = aJob({ client_id: client.id, seasonal_plan_id: plan.id, scheduled_date: day(0) });
  await backend.insert('jobs', [visit]);
  answer = 0;
  expect(await deleteVisit({ ...visit, payment_status: 'invoiced' }, onDeleting)).toBe(false);
  expect(request).toMatchObject({ items: [{ disabled: true }, {}] });
  expect(await deleteVisit(visit, onDeleting)).toBe(true);
  expect(await phone.read(visit.id)).toMatchObject({ status: 'skipped', archived: false });
});

test('a job that the backend doesn’t have isn’t passed off as deleted', async () => {
  const job = await phone.job();
  answer = true;
  expect(await deleteVisit({ ...job, id: aJob().id }, onDeleting)).toBe(false);
  expect(phone.toasts).toEqual(['This visit changed on another device. Refresh and try again.']);
});
