import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob, anInvoice, aSeasonalPlan } from '../../../tests/support/records.ts';
import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { getCachedClients, getCachedJobs, mergeServerClients, mergeServerJobs } from '@/core/offline/caches';
import { handleClientDelete } from './archiveClient';

const backend = freshBackend();
const phone = freshPhone(backend);
const ask = vi.fn<DialogHost>();
beforeEach(() => void __registerDialogHost(ask.mockReset().mockResolvedValue(true)));

async function aBusyClient() {
  const client = aClient();
  const client_id = client.id;
  const [sent, processing] = (['sent', 'processing'] as const).map((status) =>
    anInvoice({ client_id, status }),
  );
  const plan = aSeasonalPlan({ client_id });
  const jobs = [
    aJob({ client_id, invoice_id: sent!.id }),
    aJob({ client_id, invoice_id: processing!.id }),
    aJob({ client_id, status: 'completed' }),
    aJob({ client_id, seasonal_plan_id: plan.id }),
  ];
  await backend.insert('clients', [client]);
  const quote = anInvoice({ client_id, type: 'quote' });
  await backend.insert('invoices', [sent!, processing!, quote, anInvoice({ client_id, status: 'failed' })]);
  await backend.insert('seasonal_plans', [plan]);
  await backend.insert('jobs', jobs);
  await backend.insert('payment_authorities', [{ client_id, merchant_id: people.owner.id }]);
  await Promise.all([mergeServerClients([client]), mergeServerJobs(jobs)]);
  return client_id;
}

async function stateOf(clientId: string) {
  const { rows } = await backend.regions.AU.db.query(
    `select archived,
       array(select archived from jobs where client_id = $1 order by id) as visits,
       array(select status from invoices where client_id = $1 order by id) as invoices,
       (select is_paused from payment_authorities where client_id = $1) as paused
     from clients where id = $1`,
    [clientId],
  );
  return rows[0];
}

const ARCHIVED = {
  archived: true,
  visits: [true, true, false, false],
  invoices: ['void', 'processing', 'sent', 'failed'],
  paused: true,
};

test('pending visits go with the client; history, a season and money on its way stay', async () => {
  const id = await aBusyClient();
  expect(await handleClientDelete(id)).toBe(true);
  expect(ask.mock.lastCall?.[0].message).toMatch(
    /^This client has 3 unpaid invoices[^]*Their bookings are removed/,
  );
  expect(await stateOf(id)).toEqual(ARCHIVED);
  expect([await getCachedClients(), (await getCachedJobs()).length]).toEqual([[], 2]);
});

test('the question says that a season goes on billing, once its first visit is booked', async () => {
  const id = await aBusyClient();
  ask.mockResolvedValue(false);
  await handleClientDelete(id);
  expect(ask.mock.lastCall?.[0].message).not.toMatch(/goes on billing/);
  await backend.regions.AU.db.query(
    `update seasonal_plans plan set root_job_id = job.id from jobs job
     where job.seasonal_plan_id = plan.id and plan.client_id = $1`,
    [id],
  );
  await handleClientDelete(id);
  expect(ask.mock.lastCall?.[0].message).toMatch(/^Their season goes on billing until you end it\./);
});

test('the question names earlier visits that are not marked done, as their work would never be invoiced', async () => {
  const client = aClient();
  const client_id = client.id;
  const today = getBusinessToday();
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [
    aJob({ client_id, scheduled_date: getBusinessDateOffset(today, -2) }),
    aJob({ client_id, scheduled_date: getBusinessDateOffset(today, -2), status: 'completed' }),
    aJob({ client_id, scheduled_date: today }),
  ]);
  await handleClientDelete(client_id);
  expect(ask.mock.lastCall?.[0].message).toMatch(/\n1 earlier visit isn't marked done/);
});

test('declining changes nothing', async () => {
  const id = await aBusyClient();
  const before = await stateOf(id);
  ask.mockResolvedValue(false);
  expect(await handleClientDelete(id)).toBe(false);
  expect(await stateOf(id)).toEqual(before);
});

test('a failure half way is told, and another try finishes the rest', async () => {
  const id = await aBusyClient();
  const broken = backend.faults.next({ method: 'PATCH', path: '/rest/v1/jobs' }, 'cut', {
    times: Infinity,
  });
  expect([await handleClientDelete(id), phone.toasts.length]).toEqual([false, 1]);
  broken.release();
  expect(await handleClientDelete(id)).toBe(true);
  expect(await stateOf(id)).toEqual(ARCHIVED);
});

test('without a network it says so, and asks nothing', async () => {
  const id = await aBusyClient();
  backend.faults.next({ path: '/auth/v1/user' }, 'cut', { times: Infinity });
  expect([await handleClientDelete(id), phone.toasts.length]).toEqual([false, 1]);
  expect(ask).not.toHaveBeenCalled();
});

test('another business’s client is not archived', async () => {
  const theirs = aClient({ user_id: people.stranger.id });
  await backend.insert('clients', [theirs]);
  expect(await handleClientDelete(theirs.id)).toBe(false);
  expect(phone.toasts).toEqual(['Could not archive client.']);
});
