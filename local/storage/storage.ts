import { Hono, type HonoRequest } from 'hono';
import pg from 'pg';
import { z } from 'zod';
import { asCaller } from '../db.ts';
import { callerOf, TokenError } from '../keys.ts';
import type { RegionSetup, Service } from '../region.ts';
import { checkLink, signLink } from './links.ts';
import { listFolder, listRequest } from './list.ts';
import {
  checkUpload,
  findBucket,
  findObject,
  moveObject,
  readObject,
  removeObjects,
  saveObject,
  type Content,
  type Place,
  type StoredObject,
} from './objects.ts';
import { Refusal } from './refusal.ts';

const signRequest = z.object({ expiresIn: z.int().positive() });
const signManyRequest = signRequest.extend({ paths: z.array(z.string()).min(1) });
const removeRequest = z.object({ prefixes: z.array(z.string()).min(1) });
// Strict, so that a move into another bucket is refused.
const transferRequest = z.strictObject({
  bucketId: z.string(),
  sourceKey: z.string(),
  destinationKey: z.string(),
});

/** Buckets and their files. Row security of `storage.objects` decides what a caller may do. */
export function storageService(setup: RegionSetup): Service {
  const { db, keys } = setup;
  const app = new Hono().basePath('/storage/v1');
  const callerIn = (request: Request) => callerOf(request, keys.secret);

  app.post('/object/list/:bucket', async (c) => {
    const caller = await callerIn(c.req.raw);
    const request = listRequest.parse(await c.req.json());
    return c.json(await asCaller(db, caller, (tx) => listFolder(tx, c.req.param('bucket'), request)));
  });

  app.post('/object/sign/:bucket', async (c) => {
    const caller = await callerIn(c.req.raw);
    const { expiresIn, paths } = signManyRequest.parse(await c.req.json());
    const bucket = c.req.param('bucket');
    const { rows } = await asCaller(db, caller, (tx) =>
      tx.query<{ name: string }>('select name from storage.objects where bucket_id = $1 and name = any($2)', [
        bucket,
        paths.filter(isObjectName),
      ]),
    );
    const found = new Set(rows.map((row) => row.name));
    const links = paths.map(async (path) =>
      found.has(path)
        ? { error: null, path, signedURL: await linkTo({ bucket, name: path }, expiresIn) }
        : {
            error: 'Either the object does not exist or you do not have access to it',
            path,
            signedURL: null,
          },
    );
    return c.json(await Promise.all(links));
  });

  app.post('/object/sign/:bucket/:name{.+}', async (c) => {
    const caller = await callerIn(c.req.raw);
    const { expiresIn } = signRequest.parse(await c.req.json());
    const place = placeOf(c.req.param());
    await asCaller(db, caller, (tx) => findObject(tx, place));
    return c.json({ signedURL: await linkTo(place, expiresIn) });
  });

  // The client encodes the path itself.
  const linkTo = async ({ bucket, name }: Place, seconds: number) =>
    `/object/sign/${bucket}/${name}?token=${await signLink(keys.secret, `${bucket}/${name}`, seconds)}`;

  app.get('/object/sign/:bucket/:name{.+}', async (c) => {
    const place = placeOf(c.req.param());
    await checkLink(keys.secret, `${place.bucket}/${place.name}`, c.req.query('token') ?? '');
    return download(c.req.raw, () => findObject(db, place));
  });

  app.get('/object/public/:bucket/:name{.+}', async (c) => {
    const place = placeOf(c.req.param());
    if (!(await findBucket(setup, place.bucket)).public) throw new Refusal('NoSuchBucket');
    return download(c.req.raw, () => findObject(db, place));
  });

  app.get('/object/info/:bucket/:name{.+}', async (c) => {
    const caller = await callerIn(c.req.raw);
    const place = placeOf(c.req.param());
    const object = await asCaller(db, caller, (tx) => findObject(tx, place));
    const { id, name, bucket_id, version, created_at, updated_at, metadata } = object;
    return c.json({
      id,
      name,
      bucket_id,
      version,
      created_at,
      last_modified: updated_at,
      size: metadata.size,
      content_type: metadata.mimetype,
      cache_control: metadata.cacheControl,
      etag: metadata.eTag,
    });
  });

  app.get('/object/:bucket/:name{.+}', async (c) => {
    const caller = await callerIn(c.req.raw);
    const place = placeOf(c.req.param());
    return download(c.req.raw, () => asCaller(db, caller, (tx) => findObject(tx, place)));
  });

  async function download(request: Request, find: () => Promise<StoredObject>): Promise<Response> {
    const { object, bytes } = await readObject(setup, find);
    const { mimetype, cacheControl, eTag } = object.metadata;
    const headers = new Headers({
      // An HTML page among the files could run scripts on this host.
      'content-type': mimetype.startsWith('text/html') ? 'text/plain' : mimetype,
      'content-length': String(bytes.length),
      'cache-control': cacheControl,
      etag: eTag,
      'last-modified': object.updated_at.toUTCString(),
    });
    const saveAs = new URL(request.url).searchParams.get('download');
    if (saveAs !== null) {
      const fileName = saveAs || object.name.split('/').at(-1)!;
      headers.set('content-disposition', `attachment; filename*=UTF-8''${encodeURIComponent(fileName)}`);
    }
    return new Response(bytes, { headers });
  }

  app.post('/object/move', async (c) => {
    const caller = await callerIn(c.req.raw);
    const { bucketId, sourceKey, destinationKey } = transferRequest.parse(await c.req.json());
    const { name: newName } = placeOf({ bucket: bucketId, name: destinationKey });
    await moveObject(setup, caller, placeOf({ bucket: bucketId, name: sourceKey }), newName);
    return c.json({ message: 'Successfully moved' });
  });

  app.post('/object/copy', async (c) => {
    const caller = await callerIn(c.req.raw);
    const { bucketId, sourceKey, destinationKey } = transferRequest.parse(await c.req.json());
    const from = placeOf({ bucket: bucketId, name: sourceKey });
    const to = placeOf({ bucket: bucketId, name: destinationKey });
    const { object, bytes } = await readObject(setup, () =>
      asCaller(db, caller, (tx) => findObject(tx, from)),
    );
    await checkUpload(setup, caller, to, { overwrite: false });
    return c.json(await saveObject(setup, caller, to, { ...object.metadata, bytes }));
  });

  app.on(['POST', 'PUT'], '/object/:bucket/:name{.+}', async (c) => {
    const caller = await callerIn(c.req.raw);
    const place = placeOf(c.req.param());
    const overwrite = c.req.method === 'PUT' || c.req.header('x-upsert') === 'true';
    await checkUpload(setup, caller, place, { overwrite });
    return c.json(await saveObject(setup, caller, place, await contentOf(c.req)));
  });

  app.delete('/object/:bucket', async (c) => {
    const caller = await callerIn(c.req.raw);
    const { prefixes } = removeRequest.parse(await c.req.json());
    return c.json(await removeObjects(setup, caller, c.req.param('bucket'), prefixes.filter(isObjectName)));
  });

  app.notFound(() => new Refusal('InvalidRequest', 'Route not found').toResponse());
  app.onError((error) => {
    const refusal = refusalFor(error);
    if (refusal) return refusal.toResponse();
    console.error(error);
    return Response.json(
      { statusCode: '500', error: 'internal', message: 'Internal Server Error', code: 'InternalError' },
      { status: 500 },
    );
  });

  return async (request) => app.fetch(request);
}

/**
 * The hosted service refuses names with characters such as "%", "#", "[" and letters beyond ASCII. It takes "?", but no
 * link reaches such a file.
 */
const isObjectName = (name: string) =>
  name.length <= 1024 &&
  /^[\w!.*'() &$@=;:+,/-]+$/.test(name) &&
  name.split('/').every((part) => !['', '.', '..'].includes(part));

function placeOf(place: Place): Place {
  if (!isObjectName(place.name)) throw new Refusal('InvalidKey', `Invalid key: ${place.name}`);
  return place;
}

/** A file comes as it is, or as the one file of a form. */
async function contentOf(request: HonoRequest): Promise<Content> {
  const mimetype = request.header('content-type') ?? 'application/octet-stream';
  if (!mimetype.startsWith('multipart/form-data')) {
    return {
      bytes: new Uint8Array(await request.arrayBuffer()),
      mimetype,
      cacheControl: request.header('cache-control') ?? 'no-cache',
    };
  }
  const form = await request.parseBody();
  const file = Object.values(form).find((part) => part instanceof File);
  if (!file) throw new Refusal('InvalidRequest', 'The form holds no file');
  // Only a number can go into a header as it is.
  const seconds = typeof form.cacheControl === 'string' && /^\d+/.exec(form.cacheControl)?.[0];
  return {
    bytes: new Uint8Array(await file.arrayBuffer()),
    mimetype: file.type.split(';')[0] || 'application/octet-stream',
    cacheControl: `max-age=${seconds || 3600}`,
  };
}

function refusalFor(error: unknown): Refusal | undefined {
  if (error instanceof Refusal) return error;
  if (error instanceof TokenError) return new Refusal('InvalidJWT', error.message);
  if (error instanceof z.ZodError || error instanceof SyntaxError) return new Refusal('InvalidRequest');
  if (!(error instanceof pg.DatabaseError)) return undefined;
  if (error.code === '42501') return new Refusal('AccessDenied', error.message);
  if (error.code === '23505') return new Refusal('ResourceAlreadyExists');
  // Values that the database can't hold, such as a null character.
  return error.code?.startsWith('22') ? new Refusal('InvalidRequest') : undefined;
}
