import { randomUUID } from 'node:crypto';
import { beforeAll, expect, test } from 'vitest';
import type { NewRow } from '../../local/rows.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { aJob, anInvoice } from '../../tests/support/records.ts';
import { whoCan } from '../../tests/support/rights.ts';

const backend = freshBackend();
const { owner, crew, stranger } = people;
const job = aJob();

const aPhoto = (fields: Partial<NewRow<'job_photos'>> = {}) => ({
  id: randomUUID(),
  business_id: owner.id,
  job_id: fields.invoice_id ? null : job.id,
  uploaded_by: owner.id,
  storage_path: `${owner.id}/${randomUUID()}.jpg`,
  ...fields,
});

beforeAll(() => backend.insert('jobs', [job]));

test('all members add photos as themselves and share them, and the owner deletes them', async () => {
  const { id } = aPhoto();
  await backend.insert('job_photos', [aPhoto({ id })]);
  const able = (sql: string) => whoCan(backend.regions.AU.db, sql);
  const add = (by: string, path: string) =>
    `insert into job_photos (business_id, job_id, uploaded_by, storage_path)
     values ('${owner.id}', '${job.id}', ${by}, '${path}')`;
  expect({
    read: await able('select from job_photos'),
    add: await able(add('auth.uid()', `${owner.id}/1.jpg`)),
    addForAnother: await able(add(`'${crew.id}'`, `${owner.id}/1.jpg`)),
    share: await able(`update job_photos set shared_with_client = true where id = '${id}'`),
    remove: await able('delete from job_photos'),
  }).toEqual({
    read: 'owner office crew',
    add: 'owner office crew',
    addForAnother: 'crew',
    share: 'owner office crew',
    remove: 'owner',
  });
});

test('a photo stays what it is, whatever a member writes into it', async () => {
  const photo = aPhoto();
  await backend.insert('job_photos', [photo]);
  const member = await backend.clientFor('crew');
  const { data } = await member
    .from('job_photos')
    .update({ storage_path: `${owner.id}/other.jpg`, uploaded_by: crew.id, shared_with_client: true })
    .eq('id', photo.id)
    .select()
    .single();
  expect(data).toMatchObject({ ...photo, shared_with_client: true });
});

test.each([
  ['a job that is not there', { job_id: randomUUID() }, '23503'],
  ["another business's file", { storage_path: `${stranger.id}/1.jpg` }, '23514'],
])('no photo of %s', async (_case, fields, code) => {
  const member = await backend.clientFor('owner');
  expect((await member.from('job_photos').insert(aPhoto(fields))).error?.code).toBe(code);
});

test('an invoice shows 20 photos, its own and those of its visits, also when all come at once', async () => {
  const invoice = anInvoice();
  const visits = [aJob({ invoice_id: invoice.id }), aJob({ bill_to_invoice_id: invoice.id })];
  await backend.insert('invoices', [invoice]);
  await backend.insert('jobs', visits);
  const member = await backend.clientFor('crew');
  const add = (fields: object) =>
    member.from('job_photos').insert(aPhoto({ uploaded_by: crew.id, shared_with_client: true, ...fields }));
  const places = [{ invoice_id: invoice.id }, ...visits.map(({ id }) => ({ job_id: id }))];

  const answers = await Promise.all(Array.from({ length: 24 }, (_, i) => add(places[i % 3]!)));
  const refusals = answers.flatMap(({ error }) => error?.message ?? []);
  expect(refusals).toEqual(Array.from({ length: 4 }, () => 'invoice_photo_limit_reached'));

  const hidden = aPhoto({ invoice_id: invoice.id });
  await backend.insert('job_photos', [hidden]);
  const share = await member.from('job_photos').update({ shared_with_client: true }).eq('id', hidden.id);
  expect(share.error?.message).toBe('invoice_photo_limit_reached');
  expect((await add({ job_id: job.id })).error).toBeNull();
});

test('members keep files for their business; who is not its owner removes only what no photo shows', async () => {
  const bucketOf = async (who: 'owner' | 'crew' | 'office' | 'stranger') =>
    (await backend.clientFor(who)).storage.from('job-photos');
  const [byOwner, byOffice, byCrew, byStranger] = await Promise.all(
    (['owner', 'office', 'crew', 'stranger'] as const).map(bucketOf),
  );
  const shown = `${owner.id}/${job.id}/1.jpg`;
  const loose = `${owner.id}/${job.id}/2.jpg`;
  const picture = new Uint8Array([255, 216]);
  for (const path of [shown, loose]) {
    expect((await byCrew!.upload(path, picture, { contentType: 'image/jpeg' })).error).toBeNull();
  }
  await backend.insert('job_photos', [aPhoto({ storage_path: shown })]);

  const jpeg = { contentType: 'image/jpeg', upsert: true };
  // A phone sends its picture again when the answer to the first try got lost.
  expect((await byCrew!.upload(shown, picture, jpeg)).error).toBeNull();
  // If the office could move the file, no photo would show it any more, and the office could remove it.
  expect((await byOffice!.upload(shown, picture, jpeg)).error?.message).toMatch('row-level security');
  expect((await byOffice!.move(shown, `${owner.id}/4.jpg`)).error).not.toBeNull();
  expect((await byOwner!.upload(shown, picture, jpeg)).error).toBeNull();
  expect((await byCrew!.upload(shown, picture, jpeg)).error?.message).toMatch('row-level security');
  expect((await byOffice!.createSignedUrl(shown, 60)).error).toBeNull();
  expect((await byStranger!.createSignedUrl(shown, 60)).error).not.toBeNull();
  // Of a business that was deleted, or of one that isn't theirs. By these words a phone knows to give a photo up.
  for (const business of [randomUUID(), owner.id]) {
    const { error } = await byStranger!.upload(`${business}/3.jpg`, picture, jpeg);
    expect(error?.message).toMatch('row-level security');
  }
  expect(
    (await byCrew!.upload(`${owner.id}/film.mp4`, picture, { contentType: 'video/mp4' })).error,
  ).not.toBeNull();

  const removed = async (bucket: typeof byCrew) =>
    (await bucket!.remove([shown, loose])).data?.map(({ name }) => name);
  expect(await removed(byStranger)).toEqual([]);
  expect(await removed(byOffice)).toEqual([]);
  expect(await removed(byCrew)).toEqual([loose]);
  expect(await removed(byOwner)).toEqual([shown]);
});
