import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { files } from '@/platform/files';
import { storage } from '@/platform/storage';
import { freshBackend } from '../../../tests/support/backend';
import { people, type PersonName } from '../../../tests/support/people';
import { aClient, aJob, anInvoice } from '../../../tests/support/records';
import type { PhotoTarget, QueuedPhoto } from './types';

const KEY = 'PHOTO_RETRY_QUEUE';
const FOLDER = 'documents/photo-queue';

const backend = freshBackend();
const { owner, crew } = people;

const load = async () => ({
  ...(await import('@/root/replaySteps')),
  ...(await import('@/core/dialogs')),
  ...(await import('@/core/backend/client')),
  ...(await import('@/core/backend/state')),
  ...(await import('@/core/identity')),
  ...(await import('@/core/offline/queue')),
  ...(await import('@/core/offline/replay')),
  ...(await import('./retryQueue')),
  ...(await import('./service')),
  ...(await import('../../../tests/support/app')),
});
let app: Awaited<ReturnType<typeof load>>;

/** Starts the app again: only what is stored is left. */
async function start() {
  vi.resetModules();
  app = await load();
  app.__registerToastHost(() => {});
  app.connectReplay();
  await app.initRegionalClient();
  await app.hydrateAuthCache();
}

async function signIn(who: PersonName) {
  await app.signInApp(backend, who);
  app.setCachedUserId(people[who].id);
  app.setCachedBusinessId(owner.id);
}

beforeAll(start);
beforeEach(async () => {
  backend.faults.reset();
  await storage.remove(KEY);
  for (const name of await files.list(FOLDER)) await files.remove(`${FOLDER}/${name}`);
  await signIn('owner');
});

async function aSavedJob() {
  const job = aJob({ assigned_to: crew.id });
  await backend.insert('jobs', [job]);
  return job.id;
}

const upload = (target: PhotoTarget, shared?: boolean) =>
  app.uploadPhotoDetailed(target, URL.createObjectURL(new Blob(['a picture'])), shared);

/** Adds a photo without a network, so that it stays on the phone. */
async function keepPhoto(target: PhotoTarget, shared?: boolean) {
  const cut = backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
  expect(await upload(target, shared)).toEqual({ photo: null, outcome: 'queued' });
  cut.release();
}

const readQueue = async (): Promise<QueuedPhoto[]> => JSON.parse((await storage.get(KEY)) ?? '[]');

/** What the backend has of a job: its photos, and how many images. */
async function savedFor(jobId: string) {
  const { db } = backend.regions.AU;
  const photos = await db.query('select * from job_photos where job_id = $1 order by created_at', [jobId]);
  const images = await db.query("select from storage.objects where name like '%/' || $1 || '/%'", [jobId]);
  return { photos: photos.rows, images: images.rowCount };
}

test("a photo of a visit made offline arrives under the server's id, though the app's folder moved", async () => {
  const client = aClient();
  const done = aJob({ client_id: client.id, frequency: 'Weekly' });
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [done]); // the server adds the next visit by itself
  const nextVisit = aJob({ client_id: client.id, frequency: 'Weekly', recurrence_source_id: done.id });
  await app.queueAction({
    actionId: 'next',
    entityType: 'JOB',
    entityId: nextVisit.id,
    op: 'CREATE',
    payload: nextVisit,
    createdAt: new Date().toISOString(),
    status: 'queued',
    attempts: 0,
  });
  await keepPhoto({ jobId: nextVisit.id }, true);

  // A photo waits until its job is sent. No attempt is counted, and no image is left behind.
  expect(await app.retryPendingPhotos()).toBe(0);
  const [waiting] = await readQueue();
  expect(waiting).toMatchObject({ jobId: nextVisit.id, attempts: 0, stalled: false });
  expect(await savedFor(nextVisit.id)).toEqual({ photos: [], images: 0 });

  const name = waiting!.localPath.split('/').at(-1);
  const localPath = `file:///var/mobile/Application/OLD/Documents/photo-queue/${name}`;
  await storage.set(KEY, JSON.stringify([{ ...waiting, localPath }]));
  await start();
  await app.syncOfflineActions();

  await vi.waitFor(async () => expect(await readQueue()).toEqual([]));
  const { rows } = await backend.regions.AU.db.query('select id from jobs where recurrence_source_id = $1', [
    done.id,
  ]);
  expect(rows[0].id).not.toBe(nextVisit.id);
  expect(await savedFor(rows[0].id)).toMatchObject({ photos: [{ shared_with_client: true }], images: 1 });
});

test.each([
  ['the first upload', { method: 'POST', path: '/rest/v1/job_photos' }],
  ['its image', { method: 'POST', path: /^\/storage/ }],
])('a photo is saved once when the answer to %s got lost', async (_case, request) => {
  const jobId = await aSavedJob();
  backend.faults.next(request, 'lost-answer');
  expect(await upload({ jobId })).toEqual({ photo: null, outcome: 'queued' });

  backend.faults.next({ method: 'POST', path: '/rest/v1/job_photos' }, 'lost-answer');
  await app.retryPendingPhotos();
  await app.retryPendingPhotos();
  expect(await savedFor(jobId)).toMatchObject({ photos: [{ uploaded_by: owner.id }], images: 1 });
  expect(await readQueue()).toEqual([]);
  expect(await files.list(FOLDER)).toEqual([]);
});

test('a photo is kept while it is sent, for an app that is killed, and waits only then', async () => {
  const jobId = await aSavedJob();
  const image = { path: /^\/storage/ };
  const held = backend.faults.next(image, 'stall');
  const arriving = upload({ jobId });
  await vi.waitFor(() => expect(backend.faults.requests(image)).toHaveLength(1));
  expect(await app.getQueuedPhotos(jobId)).toEqual([]);
  expect(await app.retryPendingPhotos(true)).toBe(0);
  held.release();
  expect((await arriving).outcome).toBe('uploaded');
  expect([await readQueue(), await files.list(FOLDER)]).toEqual([[], []]);

  backend.faults.next(image, 'stall');
  const cutOff = upload({ jobId });
  await vi.waitFor(() => expect(backend.faults.requests(image)).toHaveLength(2));
  await start();
  await signIn('owner');
  expect(await app.getQueuedPhotos(jobId)).toHaveLength(1);
  expect(await app.retryPendingPhotos()).toBe(1);
  expect(await savedFor(jobId)).toMatchObject({ photos: [{}, {}], images: 2 });
  backend.faults.reset();
  await cutOff;
  expect([await readQueue(), await files.list(FOLDER)]).toEqual([[], []]);
});

test('a photo that was deleted before the phone learnt of its arrival stays deleted', async () => {
  const jobId = await aSavedJob();
  backend.faults.next({ method: 'POST', path: '/rest/v1/job_photos' }, 'lost-answer');
  await upload({ jobId });
  const [photo] = await app.fetchJobPhotos(jobId);
  expect(await app.deleteJobPhoto(photo!)).toBe(true);
  await app.retryPendingPhotos();
  expect(await savedFor(jobId)).toEqual({ photos: [], images: 0 });
});

test('photos wait for the member who took them', async () => {
  const jobId = await aSavedJob();
  await keepPhoto({ jobId });
  await signIn('crew');
  await keepPhoto({ jobId });
  expect(await app.getQueuedPhotos(jobId)).toMatchObject([{ userId: crew.id }]);
  expect(await app.retryPendingPhotos(true)).toBe(1);

  await signIn('owner');
  expect(await app.retryPendingPhotos()).toBe(1);
  const { photos } = await savedFor(jobId);
  expect(photos.map((photo) => photo.uploaded_by)).toEqual([crew.id, owner.id]);
});

test('a broken list is begun anew, or no photo could wait any more', async () => {
  await storage.set(KEY, '[{"jobId":');
  await keepPhoto({ jobId: await aSavedJob() });
  expect(await app.retryPendingPhotos()).toBe(1);
});

test('a photo whose upload fails after its member has left is still theirs', async () => {
  const jobId = await aSavedJob();
  const image = { path: /^\/storage/ };
  backend.faults.next(image, 'stall');
  const uploading = upload({ jobId });
  await vi.waitFor(() => expect(backend.faults.requests(image)).toHaveLength(1));
  await signIn('crew');
  backend.faults.reset(); // cuts the requests that it holds back
  await uploading;
  expect(await readQueue()).toMatchObject([{ userId: owner.id }]);
});

test('who signs out while photos are sent loses none of them', async () => {
  const jobId = await aSavedJob();
  await keepPhoto({ jobId });
  await keepPhoto({ jobId });
  const before = await readQueue();
  const held = backend.faults.next({ method: 'GET', path: '/rest/v1/job_photos' }, 'stall');
  const draining = app.retryPendingPhotos();
  await vi.waitFor(() => expect(backend.faults.requests({ path: '/rest/v1/job_photos' })).toHaveLength(1));
  await signIn('crew');
  held.release();
  await draining;
  expect(await readQueue()).toEqual(before);
});

test('a photo that a full invoice cannot show waits until the user makes room', async () => {
  const invoice = anInvoice();
  await backend.insert('invoices', [invoice]);
  const shown = Array.from({ length: 20 }, (_, i) => ({
    business_id: owner.id,
    invoice_id: invoice.id,
    uploaded_by: owner.id,
    storage_path: `${owner.id}/shown/${i}.jpg`,
    shared_with_client: true,
  }));
  await backend.insert('job_photos', shown);

  expect((await upload({ invoiceId: invoice.id }, true)).outcome).toBe('photo_limit');
  expect(await app.retryPendingPhotos()).toBe(0);
  expect(await app.retryPendingPhotos(true)).toBe(0);
  expect(await app.getQueuedPhotosFor({ invoiceId: invoice.id })).toMatchObject([
    { attempts: 1, stalled: true, blockedReason: 'photo_limit' },
  ]);

  const [first] = (await app.fetchPhotosDetailed({ invoiceId: invoice.id })).photos;
  expect(await app.togglePhotoSharingDetailed(first!.id, false)).toBe('ok');
  expect(await app.retryPendingPhotos(true)).toBe(1);
  expect(await app.fetchInvoiceSharedPhotoCount(invoice.id)).toBe(20);
});

test.each([
  ['a weak signal', 'cut'],
  ['a busy storage', { status: 503 }],
  ['a session that has run out', 'signed out'],
] as const)('a photo is still sent by itself after a day of %s', async (_case, trouble) => {
  const jobId = await aSavedJob();
  await keepPhoto({ jobId });
  if (trouble === 'signed out') await app.getClient().auth.signOut({ scope: 'local' });
  else backend.faults.next({ path: /^\/storage/ }, trouble, { times: Infinity });
  for (let i = 0; i < 9; i += 1) await app.retryPendingPhotos();
  backend.faults.reset();
  await signIn('owner');
  expect(await app.retryPendingPhotos()).toBe(1);
});

test('photos that are added at the same moment all arrive', async () => {
  const jobId = await aSavedJob();
  vi.setSystemTime(Date.now());
  onTestFinished(() => void vi.useRealTimers());
  await Promise.all([keepPhoto({ jobId }), keepPhoto({ jobId }), keepPhoto({ jobId })]);
  expect(await app.retryPendingPhotos()).toBe(3);
  expect(await savedFor(jobId)).toMatchObject({ photos: [{}, {}, {}], images: 3 });
});

test('the eighth failure ends the tries, and a forced one begins anew', async () => {
  const jobId = await aSavedJob();
  await keepPhoto({ jobId });
  const body = {
    statusCode: '415',
    code: 'InvalidMimeType',
    message: 'mime type image/jpeg is not supported',
  };
  const refusal = backend.faults.next({ path: /^\/storage/ }, { status: 400, body }, { times: Infinity });
  for (let i = 0; i < 7; i += 1) await app.retryPendingPhotos();
  expect(await readQueue()).toMatchObject([{ attempts: 7, stalled: false }]);
  await app.retryPendingPhotos();
  await app.retryPendingPhotos();
  expect(await readQueue()).toMatchObject([{ attempts: 8, stalled: true }]);
  await app.retryPendingPhotos(true);
  expect(await readQueue()).toMatchObject([{ attempts: 1, stalled: false }]);
  refusal.release();
  expect(await app.retryPendingPhotos()).toBe(1);
});
