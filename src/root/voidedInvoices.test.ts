import { beforeEach, expect, test } from 'vitest';
import type { Row } from '../../local/rows.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { setOnline } from '../../tests/support/network.ts';
import { freshPhone } from '../../tests/support/freshPhone.ts';
import { anInvoice } from '../../tests/support/records.ts';
import { handleClientDelete } from '@/clients/details/archiveClient';
import { __registerDialogHost } from '@/core/dialogs';
import { syncOfflineActions } from '@/core/offline/replay';
import { deleteJobOffline } from '@/core/offline/writers';
import { deleteJobSoft } from '@/jobs/series/deleteJob';
import { writeJob } from '@/jobs/writes/writeJob';
import { skipChange } from '@/jobs/skipChange';

const backend = freshBackend();
const phone = freshPhone(backend);
beforeEach(() => {
  setOnline(true);
  __registerDialogHost(async () => true);
});

type Job = Row<'jobs'>;
const skip = (job: Job) => writeJob({ ...skipChange(job, 'Weather'), known: job.updated_at });

test.each<[string, Partial<Job>, (job: Job) => Promise<unknown>]>([
  ['is skipped', {}, skip],
  [
    'was skipped without a signal',
    {},
    async (job) => {
      setOnline(false);
      await skip(job);
    },
  ],
  [
    'is skipped, and the answer is lost',
    {},
    async (job) => {
      backend.faults.next({ path: '/rest/v1/jobs', method: 'PATCH' }, 'lost-answer');
      await skip(job);
    },
  ],
  ['is deleted after it was done', { status: 'completed' }, ({ id }) => deleteJobSoft({ jobId: id })],
  [
    'was deleted without a signal, and the answer is lost',
    {},
    async ({ id }) => {
      await deleteJobOffline(id);
      backend.faults.next({ path: /archive_job/ }, 'lost-answer');
      await syncOfflineActions();
    },
  ],
  [
    'is skipped, but not once more when that visit is deleted',
    {},
    async (job) => {
      await skip(job);
      await deleteJobSoft({ jobId: job.id });
    },
  ],
  ['goes with its client', {}, ({ client_id }) => handleClientDelete(client_id!)],
])('staff hear that a client no longer owes the invoice of a visit that %s', async (_case, fields, end) => {
  const job = await phone.job(fields);
  const invoice = anInvoice({ client_id: job.client_id });
  await backend.insert('invoices', [invoice]);
  await phone.elsewhere(job.id, { invoice_id: invoice.id });
  const { updated_at } = await phone.read(job.id);
  await end({ ...job, updated_at });
  setOnline(true);
  await syncOfflineActions();
  expect(phone.toasts).toEqual(['1 unpaid invoice was voided with its visit.']);
});

test.each([false, true])(
  'a draft that its client was never sent goes in silence (with its series: %s)',
  async (sweepFuture) => {
    const job = await phone.job({ frequency: 'Weekly' });
    const draft = anInvoice({ client_id: job.client_id, status: 'draft' });
    await backend.insert('invoices', [draft]);
    await phone.elsewhere(job.id, { invoice_id: draft.id });
    await deleteJobSoft({ jobId: job.id, sweepFuture });
    expect(phone.toasts).toEqual([]);
  },
);
