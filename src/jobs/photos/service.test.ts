import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost, __registerToastHost } from '@/core/dialogs';
import { clearAllAuthCaches, setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { pictures } from '@/platform/pictures';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people, type PersonName } from '../../../tests/support/people';
import { aJob, anInvoice } from '../../../tests/support/records';
import { getQueuedPhotos } from './retryQueue';
import {
  deleteJobPhoto,
  fetchInvoiceSharedPhotoCount,
  fetchJobPhotoCount,
  fetchJobPhotosDetailed,
  fetchPhotoCountsForJobs,
  togglePhotoSharingDetailed,
  uploadJobPhoto,
  uploadPhotoDetailed,
} from './service';

const MIB = 1024 * 1024;
const jpegBytes = vi.hoisted(() => ({ next: 0 }));
// There is no canvas here.
vi.mock('@/platform/pictures', () => ({
  pictures: { toJpeg: async () => pictureOf(jpegBytes.next) },
}));

const backend = freshBackend();
const { owner } = people;
const shown: string[] = [];

function pictureOf(bytes: number) {
  return URL.createObjectURL(new Blob([new Uint8Array(bytes)]));
}

async function signIn(who: PersonName) {
  await signInApp(backend, who);
  setCachedUserId(people[who].id);
  setCachedBusinessId(owner.id);
}

async function aSavedJob(fields = {}) {
  const job = aJob(fields);
  await backend.insert('jobs', [job]);
  return job.id;
}

beforeAll(() => {
  __registerDialogHost(async ({ message }) => void shown.push(message!));
  __registerToastHost(({ message }) => void shown.push(message));
});
beforeEach(async () => {
  backend.faults.reset();
  shown.length = 0;
  await signIn('owner');
});

test.each([
  ['1 MiB goes as it is', MIB, 1, MIB],
  ['more is made smaller', MIB + 1, MIB, MIB],
  ['unless that makes it larger', MIB + 1, MIB + 2, MIB + 1],
  ['5 MiB is the most', 9 * MIB, 5 * MIB, 5 * MIB],
  ['more is refused', 9 * MIB, 5 * MIB + 1, 'This photo is 5.0 MB. Maximum is 5 MB.'],
])('size of a photo: %s', async (_case, picked, compressed, sent) => {
  jpegBytes.next = compressed;
  const jobId = await aSavedJob();
  const { photo, outcome } = await uploadPhotoDetailed({ jobId }, pictureOf(picked));
  if (typeof sent === 'string') {
    expect(outcome).toBe('failed');
    expect(shown).toEqual([expect.stringContaining(sent)]);
    expect(await getQueuedPhotos()).toEqual([]);
    return;
  }
  const { rows } = await backend.regions.AU.db.query('select metadata from storage.objects where name = $1', [
    photo!.storage_path,
  ]);
  expect(rows[0].metadata).toMatchObject({ size: sent, mimetype: 'image/jpeg' });
});

test("an iPhone's own format goes as JPEG, however small, or not at all", async () => {
  const jobId = await aSavedJob();
  const heic = () => URL.createObjectURL(new Blob(['\0\0\0 ftypheic']));
  jpegBytes.next = 300;
  const { photo } = await uploadPhotoDetailed({ jobId }, heic());
  const { rows } = await backend.regions.AU.db.query('select metadata from storage.objects where name = $1', [
    photo!.storage_path,
  ]);
  expect(rows[0].metadata).toMatchObject({ size: 300 });

  vi.spyOn(pictures, 'toJpeg').mockRejectedValueOnce(new Error('Failed to load the image'));
  expect(await uploadPhotoDetailed({ jobId }, heic())).toEqual({ photo: null, outcome: 'failed' });
  expect(shown).toEqual([expect.stringContaining("That photo format can't be read.")]);
  expect(await getQueuedPhotos()).toEqual([]);
});

test('a picture that is not there, or nobody signed in: nothing is kept', async () => {
  const gone = pictureOf(1);
  URL.revokeObjectURL(gone);
  expect(await uploadPhotoDetailed({ jobId: 'job' }, gone)).toEqual({ photo: null, outcome: 'failed' });
  clearAllAuthCaches();
  expect(await uploadPhotoDetailed({ jobId: 'job' }, pictureOf(1))).toEqual({
    photo: null,
    outcome: 'failed',
  });
  expect(shown).toEqual(['The photo file could not be read.', 'Not authenticated.']);
  expect(await getQueuedPhotos()).toEqual([]);
});

test('photos are listed with their images, and counted for jobs and invoices', async () => {
  const invoice = anInvoice();
  await backend.insert('invoices', [invoice]);
  const billed = await aSavedJob({ invoice_id: invoice.id });
  const other = await aSavedJob();
  const photo = await uploadJobPhoto(billed, pictureOf(3), true);
  await uploadJobPhoto(billed, pictureOf(4));
  await uploadJobPhoto(other, pictureOf(5), true);
  expect(await fetchInvoiceSharedPhotoCount(invoice.id)).toBe(1);
  await uploadPhotoDetailed({ invoiceId: invoice.id }, pictureOf(6), true);

  const { photos } = await fetchJobPhotosDetailed(billed);
  expect(photos.map(({ id, shared_with_client }) => [id === photo!.id, shared_with_client])).toEqual([
    [true, true],
    [false, false],
  ]);
  expect((await (await fetch(photos[0]!.signedUrl!)).blob()).size).toBe(3);
  expect(await fetchInvoiceSharedPhotoCount(invoice.id)).toBe(2);
  expect(await fetchPhotoCountsForJobs([billed, other, aJob().id])).toEqual({ [billed]: 2, [other]: 1 });

  backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
  expect(await fetchJobPhotosDetailed(billed)).toEqual({ photos: [], failed: true });
  expect(await fetchInvoiceSharedPhotoCount(invoice.id)).toBeNull();
});

test('a run and its cards count their photos in one request, and anew after a change or a failure', async () => {
  const [first, second] = [await aSavedJob(), await aSavedJob()];
  const counting = { method: 'GET', path: '/rest/v1/job_photos' };
  await uploadJobPhoto(first, pictureOf(3));
  backend.faults.reset();
  const together = [fetchJobPhotoCount(first), fetchPhotoCountsForJobs([first, second])];
  expect(await Promise.all(together)).toEqual([1, { [first]: 1 }]);
  expect(await fetchJobPhotoCount(second)).toBe(0);
  expect(backend.faults.requests(counting)).toHaveLength(1);

  await uploadJobPhoto(second, pictureOf(3));
  backend.faults.next(counting, { status: 500 });
  expect(await fetchJobPhotoCount(second)).toBeNull();
  expect(await fetchJobPhotoCount(second)).toBe(1);
});

test('crew share a photo, but a deletion that they may not make changes nothing', async () => {
  const jobId = await aSavedJob();
  await uploadJobPhoto(jobId, pictureOf(3));
  await signIn('crew');
  const [photo] = (await fetchJobPhotosDetailed(jobId)).photos;
  expect(await togglePhotoSharingDetailed(photo!.id, true)).toBe('ok');
  expect(await deleteJobPhoto(photo!)).toBe(false);
  expect(shown).toEqual(['Only the account owner can delete photos.']);

  await signIn('owner');
  const [kept] = (await fetchJobPhotosDetailed(jobId)).photos;
  expect(kept!.shared_with_client).toBe(true);
  expect((await fetch(kept!.signedUrl!)).ok).toBe(true);
  expect(await deleteJobPhoto(kept!)).toBe(true);
  expect((await fetch(kept!.signedUrl!)).ok).toBe(false);
  expect(await togglePhotoSharingDetailed(kept!.id, false)).toBe('failed');
});
