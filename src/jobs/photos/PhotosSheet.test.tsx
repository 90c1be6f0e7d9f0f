import { fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost, __registerToastHost } from '@/core/dialogs';
import { setCachedBusinessId, setCachedRole, setCachedUserId } from '@/core/identity';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';
import { aJob, anInvoice } from '../../../tests/support/records.ts';
import { isOff, press } from '../../../tests/support/taps.ts';
import { PhotosSheet } from './PhotosSheet';
import { uploadPhotoDetailed } from './service';
import type { PhotoTarget } from './types';

const newPicture = () => URL.createObjectURL(new Blob(['a picture']));
vi.mock('@/platform/pictures', () => ({
  pictures: { gallery: { pick: async () => ({ uri: newPicture() }) } },
}));

const backend = freshBackend();
const { owner } = people;
const onClose = vi.fn();
const told = vi.fn();

beforeEach(async () => {
  backend.faults.reset();
  vi.clearAllMocks();
  __registerDialogHost(async () => true);
  __registerToastHost(({ message }) => told(message));
  await signInApp(backend, 'owner');
  setCachedUserId(owner.id);
  setCachedBusinessId(owner.id);
  setCachedRole('admin');
});

async function anIssuedInvoice() {
  const invoice = anInvoice();
  await backend.insert('invoices', [invoice]);
  return invoice.id;
}

async function aSavedJob(fields = {}) {
  const job = aJob(fields);
  await backend.insert('jobs', [job]);
  return job.id;
}

let stored = 0;
const insertPhotos = (count: number, { jobId, invoiceId }: PhotoTarget, shared_with_client = true) =>
  backend.insert(
    'job_photos',
    Array.from({ length: count }, () => ({
      job_id: jobId,
      invoice_id: invoiceId,
      business_id: owner.id,
      uploaded_by: owner.id,
      storage_path: `${owner.id}/${(stored += 1)}.jpg`,
      shared_with_client,
    })),
  );

const sheet = (props: Partial<Parameters<typeof PhotosSheet>[0]>) => (
  <PhotosSheet visible onClose={onClose} {...props} />
);

test.each([
  ['job', 'Photo added to the job.', '1 photo on this job, not going to the client'],
  [
    'invoice',
    'Added. Your client will see it next time they open the invoice.',
    '1 photo will show on the invoice',
  ],
] as const)('a photo added to a %s', async (context, added, status) => {
  const jobId = await aSavedJob();
  const { rerender } = render(sheet({ target: { jobId }, context }));
  await screen.findByText(/^No photos on this/);
  press('Gallery');
  await screen.findByText(added);
  await screen.findByText(status);
  press('Done');
  expect(told).toHaveBeenCalledExactlyOnceWith(added);

  rerender(sheet({ target: { jobId }, context, visible: false }));
  rerender(sheet({ target: { jobId }, context }));
  await screen.findByText(status);
  press('Close');
  expect(told).toHaveBeenCalledOnce();
});

test('an invoice shows 20 photos of those on it and its jobs, and takes no more', async () => {
  const invoiceId = await anIssuedInvoice();
  const jobId = await aSavedJob();
  await insertPhotos(20, { invoiceId });
  await insertPhotos(3, { jobId });
  const { rerender } = render(sheet({ job: { id: jobId, _invoiceId: invoiceId } }));
  await screen.findByText('20 photos will show on the invoice');
  await screen.findByText(/^20 photos is the max/);
  expect([isOff('Camera'), isOff('Gallery')]).toEqual([true, true]);

  await backend.regions.AU.db.query('update jobs set invoice_id = $1 where id = $2', [invoiceId, jobId]);
  rerender(sheet({ job: { id: jobId, invoice_id: invoiceId }, context: 'job' }));
  await screen.findByText("20 photos will show on this job's invoice (23 marked — 20 is the max)");
  expect(isOff('Gallery')).toBe(false);
});

test('photos that wait are counted, and tried again on demand when they stopped trying', async () => {
  const invoiceId = await anIssuedInvoice();
  await insertPhotos(20, { invoiceId });
  await uploadPhotoDetailed({ invoiceId }, newPicture(), true);
  const refused = backend.faults.next(
    { path: /^\/storage/, method: 'POST' },
    { status: 403 },
    { times: Infinity },
  );
  await uploadPhotoDetailed({ invoiceId }, newPicture());
  await uploadPhotoDetailed({ invoiceId }, newPicture());

  render(sheet({ target: { invoiceId } }));
  const waiting = await screen.findByText('2 photos waiting to upload');
  const heldBack = screen.getByText('1 photo is waiting: an invoice shows 20 at most.');
  expect(within(waiting.parentElement!).queryByText('Retry')).toBeNull();
  refused.release();
  fireEvent.click(within(heldBack.parentElement!).getByText('Retry'));
  await waitFor(() => expect(screen.queryByText(/waiting to upload/)).toBeNull());
  screen.getByText('1 photo is waiting: an invoice shows 20 at most.');
});

test('a list that did not load says so until it is read again', async () => {
  const jobId = await aSavedJob();
  await insertPhotos(1, { jobId });
  backend.faults.next({ path: '/rest/v1/job_photos' }, { status: 400 });
  render(sheet({ target: { jobId }, context: 'job' }));
  await screen.findByText(/^Photos didn't load/);
  fireEvent.click(screen.getByText('Retry'));
  await screen.findByText("1 photo will show on this job's invoice");
});

test('in the viewer, the photo before the deleted last one comes into view', async () => {
  const jobId = await aSavedJob();
  await insertPhotos(3, { jobId });
  render(sheet({ target: { jobId }, context: 'job' }));
  const photos = await screen.findAllByRole('button', { name: 'Showing on invoice' });
  fireEvent.click(photos[2]!);
  await screen.findByText('3 / 3');
  press('Delete');
  await screen.findByText('2 / 2');
  screen.getByText("2 photos will show on this job's invoice");
});

test('a photo that a full invoice refuses to show stays hidden', async () => {
  const invoiceId = await anIssuedInvoice();
  const jobId = await aSavedJob({ invoice_id: invoiceId });
  await insertPhotos(20, { invoiceId });
  await insertPhotos(1, { jobId }, false);
  render(sheet({ target: { jobId }, capInvoiceId: invoiceId, context: 'job' }));
  fireEvent.click(await screen.findByRole('button', { name: 'Show on invoice' }));
  const viewer = within((await screen.findByText('1 / 1')).closest<HTMLElement>('[role=dialog]')!);
  fireEvent.click(viewer.getByRole('button', { name: 'Show on invoice' }));
  viewer.getByText('Your client will see this photo on their invoice.');
  await viewer.findByText(/^This invoice already shows the most photos/);
  viewer.getByText('Tap to put this photo on the invoice your client opens.');
});
