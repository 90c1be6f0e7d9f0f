import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ClientBase, Pool } from 'pg';
import { asCaller, inTransaction } from '../db.ts';
import type { Claims } from '../keys.ts';
import type { RegionSetup } from '../region.ts';
import { Refusal } from './refusal.ts';

export interface Place {
  bucket: string;
  name: string;
}

export interface Content {
  bytes: Uint8Array;
  mimetype: string;
  cacheControl: string;
}

export interface StoredObject {
  id: string;
  bucket_id: string;
  name: string;
  version: string;
  created_at: Date;
  updated_at: Date;
  last_accessed_at: Date;
  metadata: {
    eTag: string;
    size: number;
    mimetype: string;
    cacheControl: string;
    lastModified: string;
    contentLength: number;
    httpStatusCode: number;
  };
}

const COLUMNS = 'id, bucket_id, name, version, created_at, updated_at, last_accessed_at, metadata';

// Each version of an object lies in a file named by a fresh id: a name that a caller chose never becomes a path.
const fileOf = (setup: RegionSetup, version: string) => join(setup.filesDir, version);

async function removeFiles(setup: RegionSetup, versions: string[]): Promise<void> {
  await Promise.all(versions.map((version) => rm(fileOf(setup, version), { force: true })));
}

async function objectAt(db: Pool | ClientBase, { bucket, name }: Place): Promise<StoredObject | undefined> {
  const { rows } = await db.query<StoredObject>(
    `select ${COLUMNS} from storage.objects where bucket_id = $1 and name = $2`,
    [bucket, name],
  );
  return rows[0];
}

export async function findObject(db: Pool | ClientBase, place: Place): Promise<StoredObject> {
  const object = await objectAt(db, place);
  if (!object) throw new Refusal('NoSuchKey');
  return object;
}

export async function readObject(setup: RegionSetup, find: () => Promise<StoredObject>) {
  let missing: string | undefined;
  for (;;) {
    const object = await find();
    if (object.version === missing) throw new Refusal('NoSuchKey');
    try {
      return { object, bytes: await readFile(fileOf(setup, object.version)) };
    } catch (error) {
      // If the object was overwritten meanwhile, its row names the new file by now.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      missing = object.version;
    }
  }
}

/**
 * Throws if the caller may not store the object. The hosted service asks this when an upload begins. When the upload
 * ends, `saveObject` writes the object whatever has changed meanwhile.
 */
export async function checkUpload(
  setup: RegionSetup,
  caller: Claims,
  { bucket, name }: Place,
  { overwrite }: { overwrite: boolean },
): Promise<void> {
  await findBucket(setup, bucket);
  await asCaller(setup.db, caller, async (tx) => {
    await tx.query('savepoint before');
    // Has no `returning`, which would need the right to read. Only with `overwrite`, an upload needs that right.
    await tx.query(
      `insert into storage.objects (bucket_id, name, owner, owner_id) values ($1, $2, $3::uuid, $3::text)` +
        (overwrite ? ' on conflict (bucket_id, name) do update set owner_id = excluded.owner_id' : ''),
      [bucket, name, caller.sub],
    );
    await tx.query('rollback to before');
  });
}

/** Stores the row and its bytes, or neither. Asks for no rights. */
export async function saveObject(
  setup: RegionSetup,
  { sub: owner }: Pick<Claims, 'sub'>,
  place: Place,
  content: Content,
): Promise<{ Id: string; Key: string }> {
  const { bucket, name } = place;
  await checkLimits(setup, bucket, content.mimetype, content.bytes.length);
  const version = randomUUID();
  const metadata: StoredObject['metadata'] = {
    eTag: `"${version}"`,
    size: content.bytes.length,
    mimetype: content.mimetype,
    cacheControl: content.cacheControl,
    lastModified: new Date().toISOString(),
    contentLength: content.bytes.length,
    httpStatusCode: 200,
  };

  let replaced: StoredObject | undefined;
  const id = randomUUID();
  try {
    await inTransaction(setup.db, async (tx) => {
      // Other writers wait, so that `replaced` is really the version that this one replaces.
      await tx.query('lock table storage.objects in share row exclusive mode');
      replaced = await objectAt(tx, place);
      await tx.query(
        `insert into storage.objects (id, bucket_id, name, owner, owner_id, version, metadata)
         values ($1, $2, $3, $4::uuid, $4::text, $5, $6)
         on conflict (bucket_id, name) do update set owner = excluded.owner, owner_id = excluded.owner_id,
           version = excluded.version, metadata = excluded.metadata, updated_at = now()`,
        [id, bucket, name, owner, version, metadata],
      );
      await mkdir(setup.filesDir, { recursive: true });
      await writeFile(fileOf(setup, version), content.bytes);
    });
  } catch (error) {
    await removeFiles(setup, [version]);
    throw error;
  }
  if (replaced) await removeFiles(setup, [replaced.version]);
  return { Id: replaced?.id ?? id, Key: `${bucket}/${name}` };
}

export async function moveObject(
  setup: RegionSetup,
  caller: Claims,
  { bucket, name }: Place,
  newName: string,
): Promise<void> {
  const { rowCount } = await asCaller(setup.db, caller, (tx) =>
    tx.query('update storage.objects set name = $3, updated_at = now() where bucket_id = $1 and name = $2', [
      bucket,
      name,
      newName,
    ]),
  );
  if (!rowCount) throw new Refusal('NoSuchKey');
}

/** Removes the objects that the caller may remove, and returns them. */
export async function removeObjects(
  setup: RegionSetup,
  caller: Claims,
  bucket: string,
  names: string[],
): Promise<StoredObject[]> {
  const removed = await asCaller(setup.db, caller, async (tx) => {
    await tx.query(`select set_config('storage.allow_delete_query', 'true', true)`);
    const { rows } = await tx.query<StoredObject>(
      `delete from storage.objects where bucket_id = $1 and name = any($2) returning ${COLUMNS}`,
      [bucket, names],
    );
    return rows;
  });
  await removeFiles(
    setup,
    removed.map((object) => object.version),
  );
  return removed;
}

interface Bucket {
  public: boolean;
  file_size_limit: number | null;
  allowed_mime_types: string[] | null;
}

/** Reads the bucket with the service's own rights: callers only need rights to its objects. */
export async function findBucket(setup: RegionSetup, bucket: string): Promise<Bucket> {
  const { rows } = await setup.db.query<Bucket>(
    `select public, file_size_limit::float8, allowed_mime_types from storage.buckets where id = $1`,
    [bucket],
  );
  if (!rows[0]) throw new Refusal('NoSuchBucket');
  return rows[0];
}

async function checkLimits(
  setup: RegionSetup,
  bucket: string,
  mimetype: string,
  size: number,
): Promise<void> {
  const { file_size_limit, allowed_mime_types } = await findBucket(setup, bucket);
  if (file_size_limit !== null && size > file_size_limit) throw new Refusal('EntityTooLarge');
  // As in the hosted service, "image/jpeg; charset=utf-8" isn't "image/jpeg".
  const isAllowed = (allowed: string) =>
    allowed.endsWith('/*') ? mimetype.startsWith(allowed.slice(0, -1)) : mimetype === allowed;
  if (allowed_mime_types?.length && !allowed_mime_types.some(isAllowed)) {
    throw new Refusal('InvalidMimeType', `mime type ${mimetype} is not supported`);
  }
}
