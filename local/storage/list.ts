import type { ClientBase } from 'pg';
import { z } from 'zod';

export const listRequest = z.object({
  prefix: z.string().default(''),
  limit: z.int().min(0).default(100),
  offset: z.int().min(0).default(0),
  search: z.string().default(''),
  sortBy: z
    .object({
      column: z.enum(['name', 'created_at', 'updated_at', 'last_accessed_at']).default('name'),
      order: z.enum(['asc', 'desc']).default('asc'),
    })
    .prefault({}),
});

/** One level of a bucket: its folders, which are no rows and have only a name, then its files. */
export async function listFolder(
  tx: ClientBase,
  bucket: string,
  { prefix, limit, offset, search, sortBy }: z.infer<typeof listRequest>,
) {
  const folder = prefix && !prefix.endsWith('/') ? `${prefix}/` : prefix;
  const { rows } = await tx.query(
    `select name, id, updated_at, created_at, last_accessed_at, metadata from (
       select distinct path_tokens[$3] as name, null::uuid as id, null::timestamptz as updated_at,
         null::timestamptz as created_at, null::timestamptz as last_accessed_at, null::jsonb as metadata
       from storage.objects
       where bucket_id = $1 and starts_with(name, $2) and cardinality(path_tokens) > $3
       union all
       select path_tokens[$3], id, updated_at, created_at, last_accessed_at, metadata
       from storage.objects
       where bucket_id = $1 and starts_with(name, $2) and cardinality(path_tokens) = $3
     ) entry
     where starts_with(lower(name), lower($4))
     order by id is not null, ${sortBy.column} ${sortBy.order}, name
     limit $5 offset $6`,
    [bucket, folder, folder.split('/').length, search, limit, offset],
  );
  return rows;
}
