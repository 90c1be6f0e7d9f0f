import { randomUUID } from 'node:crypto';
import { readdir } from 'node:fs/promises';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { people, type PersonName } from '../../tests/support/people.ts';

const backend = freshBackend();
const owner = people.owner.id;
const stranger = people.stranger.id;

beforeAll(async () => {
  await backend.regions.AU.db.query(`
    insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types) values
      ('photos', 'photos', false, 1000, array['image/*', 'application/pdf']),
      ('flyers', 'flyers', true, null, null);
    create policy "own folder" on storage.objects to authenticated
      using (storage.foldername(name) @> array[auth.uid()::text]);
    create function refuse() returns trigger language plpgsql as $$ begin raise 'Too late'; end $$;
    create constraint trigger refuse after insert on storage.objects deferrable initially deferred
      for each row when (new.name like '%/late.jpg') execute function refuse()`);
});

const bucketOf = async (who: PersonName | 'nobody', bucket = 'photos') =>
  (await backend.clientFor(who)).storage.from(bucket);

const jpeg = { contentType: 'image/jpeg' };
const bytes = (text: string) => new TextEncoder().encode(text);
const filesOnDisk = async () => new Set(await readdir(backend.regions.AU.filesDir).catch(() => []));

/** Uploads a file under a fresh name in the owner's folder. */
async function anUpload(text = 'picture') {
  const bucket = await bucketOf('owner');
  const path = `${owner}/${randomUUID()}/1.jpg`;
  const { error } = await bucket.upload(path, bytes(text), jpeg);
  expect(error).toBeNull();
  return { bucket, path };
}

test.each([
  ['bytes', bytes('\0\xff picture'), '60'],
  [
    'a form, as browsers and phones do',
    new Blob([bytes('\0\xff picture')], { type: 'image/jpeg' }),
    '60 that fit no header: 🌿',
  ],
])('a file sent as %s comes back unchanged', async (_case, body, cacheControl) => {
  const bucket = await bucketOf('owner');
  const path = `${owner}/${randomUUID()}.jpg`;
  const sent = await bucket.upload(path, body, { ...jpeg, cacheControl });
  expect(sent.data).toMatchObject({ path, fullPath: `photos/${path}` });

  const { data: file } = await bucket.download(path);
  expect(await file?.text()).toBe('\0\xff picture');
  const { data: info } = await bucket.info(path);
  expect(info).toMatchObject({ id: sent.data?.id, size: 11, contentType: 'image/jpeg' });

  const { data: link } = await bucket.createSignedUrl(path, 60, { download: 'Day 1.jpg' });
  const answer = await fetch(link!.signedUrl);
  expect(await answer.text()).toBe('\0\xff picture');
  expect(Object.fromEntries(answer.headers)).toMatchObject({
    'content-type': 'image/jpeg',
    'content-length': '11',
    'cache-control': 'max-age=60',
    'content-disposition': "attachment; filename*=UTF-8''Day%201.jpg",
  });
});

test('another business reaches no file, whatever it calls', async () => {
  const { bucket, path } = await anUpload();
  const other = await bucketOf('stranger');
  const nobody = await bucketOf('nobody');

  for (const intruder of [other, nobody]) {
    const refused = await Promise.all([
      intruder.download(path),
      intruder.info(path),
      intruder.createSignedUrl(path, 60),
      intruder.upload(path, bytes('theirs'), jpeg),
      intruder.upload(path, bytes('theirs'), { ...jpeg, upsert: true }),
      intruder.update(path, bytes('theirs'), jpeg),
      intruder.move(path, `${stranger}/1.jpg`),
      intruder.copy(path, `${stranger}/1.jpg`),
    ]);
    expect(refused.map(({ error }) => error?.statusCode)).toEqual([
      '404',
      '404',
      '404',
      '403',
      '403',
      '403',
      '404',
      '404',
    ]);
    expect((await intruder.exists(path)).data).toBe(false);
    expect((await intruder.remove([path])).data).toEqual([]);
    expect((await intruder.list(path.replace('/1.jpg', ''))).data).toEqual([]);
    const { data: links } = await intruder.createSignedUrls([path], 60);
    expect(links).toMatchObject([{ path, signedUrl: null, error: expect.any(String) }]);
    expect((await fetch(intruder.getPublicUrl(path).data.publicUrl)).ok).toBe(false);
  }
  // Nor can a file be pushed into somebody's folder.
  const own = `${stranger}/${randomUUID()}.jpg`;
  await other.upload(own, bytes('theirs'), jpeg);
  expect((await other.move(own, `${owner}/theirs.jpg`)).error?.statusCode).toBe('403');

  expect(await (await bucket.download(path)).data?.text()).toBe('picture');
});

test('a signed link opens its own file until it expires', async () => {
  const { bucket, path } = await anUpload();
  const { path: secondPath } = await anUpload('second');
  const { data } = await bucket.createSignedUrls([path, `${owner}/none.jpg`], 60);
  expect(data?.[1]?.signedUrl).toBeNull();
  const link = data![0]!.signedUrl!;
  const statusOf = async (url: string) => (await fetch(url)).status;

  expect(await statusOf(link)).toBe(200);
  expect(await statusOf(link.replace(path, secondPath))).toBe(400);
  expect(await statusOf(link.replace(/token=.*/, `token=${backend.regions.AU.keys.anonKey}`))).toBe(400);
  expect(await statusOf(link.replace(/\?.*/, ''))).toBe(400);
  // Nobody can sign in with the link's token.
  const headers = { authorization: `Bearer ${new URL(link).searchParams.get('token')}` };
  expect((await fetch(link.replace('/sign', '').replace(/\?.*/, ''), { headers })).status).toBe(400);

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 61_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(await statusOf(link)).toBe(400);
});

test('names with spaces and signs work in every call', async () => {
  const bucket = await bucketOf('owner');
  const path = `${owner}/Mrs O'Neil & Co (1)/a+b=c;d,e@f$g!.jpg`;
  await bucket.upload(path, bytes('picture'), jpeg);
  expect(await (await bucket.download(path)).data?.text()).toBe('picture');
  const { data: link } = await bucket.createSignedUrl(path, 60);
  expect(await (await fetch(link!.signedUrl)).text()).toBe('picture');
  expect((await bucket.remove([path])).data).toHaveLength(1);
});

test.each([
  ['letters beyond ASCII', 'Müll.jpg'],
  ['a percent sign', '100%25.jpg'],
  ['a hash', 'a%23b'],
  ['a question mark', 'a%3Fb'],
  ['a backslash', 'a%5Cb'],
  ['a null byte', 'a%00b'],
  ['a way up', '..%2F..%2Fx'],
  ['an empty folder', '%2Fetc%2Fx'],
  ['1,100 letters', 'x'.repeat(1100)],
])('a name with %s is refused', async (_case, name) => {
  const before = await filesOnDisk();
  const { error } = await (await bucketOf('owner')).upload(`${owner}/${name}`, bytes('x'), jpeg);
  expect(error).toMatchObject({ statusCode: '400', code: 'InvalidKey' });
  expect(await filesOnDisk()).toEqual(before);
});

test('what the bucket refuses, or what breaks off, leaves nothing behind', async () => {
  const bucket = await bucketOf('owner');
  const missingBucket = await bucketOf('owner', 'none');
  const before = await filesOnDisk();
  const broken = new ReadableStream({
    start: (stream) => stream.enqueue(bytes('half')),
    pull: (stream) => stream.error(new Error('connection lost')),
  });
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => errors.mockRestore());

  const refused = await Promise.all([
    bucket.upload(`${owner}/refused/big.jpg`, new Uint8Array(1001), jpeg),
    bucket.upload(`${owner}/refused/page.jpg`, bytes('<html>'), { contentType: 'text/html' }),
    bucket.upload(`${owner}/refused/broken.jpg`, broken, jpeg),
    bucket.upload(`${owner}/refused/late.jpg`, bytes('x'), jpeg),
    bucket.upload(`${stranger}/1.jpg`, bytes('x'), jpeg),
    missingBucket.upload(`${owner}/1.jpg`, bytes('x'), jpeg),
  ]);
  expect(refused.map(({ error }) => error?.statusCode)).toEqual(['413', '415', '500', '500', '403', '404']);
  expect(await filesOnDisk()).toEqual(before);
  expect((await bucket.list(`${owner}/refused`)).data).toEqual([]);

  expect((await bucket.upload(`${owner}/full.jpg`, new Uint8Array(1000), jpeg)).error).toBeNull();
});

test('a type with more than its name is refused, and so is an empty list', async () => {
  const bucket = await bucketOf('owner');
  const contentType = 'application/pdf; charset=utf-8';
  const refused = await Promise.all([
    bucket.upload(`${owner}/typed.pdf`, bytes('%PDF'), { contentType }),
    bucket.remove([]),
    bucket.createSignedUrls([], 60),
  ]);
  expect(refused.map(({ error }) => error?.statusCode)).toEqual(['415', '400', '400']);
  // A form names the type of its file, from which the service takes only the name.
  const form = new Blob(['%PDF'], { type: contentType });
  expect((await bucket.upload(`${owner}/typed.pdf`, form)).error).toBeNull();
});

test('a file is overwritten only on demand, and always as a whole', async () => {
  const { bucket, path } = await anUpload('0'.repeat(900));
  expect((await bucket.upload(path, bytes('new'), jpeg)).error).toMatchObject({
    statusCode: '409',
    message: 'The resource already exists',
  });

  const before = (await filesOnDisk()).size;
  const versions = Array.from({ length: 20 }, (_, i) => String(i % 10).repeat(900));
  let isWriting = true;
  const keepReading = async () => {
    while (isWriting) expect(await (await bucket.download(path)).data?.text()).toMatch(/^(\d)\1{899}$/);
  };
  const readers = [keepReading(), keepReading(), keepReading()];
  await Promise.all(versions.map((text) => bucket.upload(path, bytes(text), { ...jpeg, upsert: true })));
  isWriting = false;
  await Promise.all(readers);
  expect((await filesOnDisk()).size).toBe(before);
});

test('a folder lists its folders, then its files', async () => {
  const bucket = await bucketOf('owner');
  const folder = `${owner}/50_`;
  for (const name of ['b.jpg', 'a.jpg', 'sub/1.jpg', 'sub/2.jpg', 'c.jpg'])
    await bucket.upload(`${folder}/${name}`, bytes(name), jpeg);
  await bucket.upload(`${owner}/500/x.jpg`, bytes('x'), jpeg);

  const namesOf = async (...request: Parameters<typeof bucket.list>) =>
    (await bucket.list(...request)).data?.map((entry) => entry.name);
  expect(await namesOf(folder)).toEqual(['sub', 'a.jpg', 'b.jpg', 'c.jpg']);
  expect(await namesOf(`${folder}/sub/`)).toEqual(['1.jpg', '2.jpg']);
  expect(await namesOf(folder, { search: 'C' })).toEqual(['c.jpg']);
  expect(
    await namesOf(folder, { limit: 2, offset: 1, sortBy: { column: 'created_at', order: 'desc' } }),
  ).toEqual(['c.jpg', 'a.jpg']);
  const { data } = await bucket.list(folder, { limit: 2 });
  expect(data).toMatchObject([
    { name: 'sub', id: null, metadata: null },
    { name: 'a.jpg', id: expect.any(String), metadata: { size: 5, mimetype: 'image/jpeg' } },
  ]);
});

test('a moved file is gone from its old name, a copied one lives on its own', async () => {
  const { bucket, path } = await anUpload();
  const moved = `${path}.moved`;
  const copied = `${path}.copied`;
  expect((await bucket.move(path, moved)).error).toBeNull();
  expect((await bucket.exists(path)).data).toBe(false);
  expect((await bucket.copy(moved, copied)).data?.path).toBe(`photos/${copied}`);
  expect((await bucket.move(copied, moved)).error?.statusCode).toBe('409');
  expect((await bucket.remove([moved])).data).toMatchObject([{ name: moved }]);
  expect(await (await bucket.download(copied)).data?.text()).toBe('picture');
});

test('everybody reads a public bucket, as text where it would be a page', async () => {
  const bucket = await bucketOf('owner', 'flyers');
  await bucket.upload(`${owner}/flyer.svg`, bytes('<script>'), { contentType: 'text/html' });
  const { publicUrl } = bucket.getPublicUrl(`${owner}/flyer.svg`).data;
  const answer = await fetch(publicUrl);
  expect(await answer.text()).toBe('<script>');
  expect(answer.headers.get('content-type')).toBe('text/plain');
});

test('rows of files are removed with their bytes, or not at all', async () => {
  await anUpload();
  await expect(backend.regions.AU.db.query('delete from storage.objects')).rejects.toThrow(
    'Direct deletion from storage tables is not allowed',
  );
});
