import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { freshBackend } from '../tests/support/backend.ts';
import { ROOT } from './tools.ts';

const backend = freshBackend();

// Triggers run in the order of their names, so a new or renamed one may run between two others.
test('docs/data.md lists the triggers of jobs in the order in which they run', async () => {
  const { rows } = await backend.regions.AU.db.query<{ moment: string; name: string }>(`
    select lower(substring(pg_get_triggerdef(oid) from '((?:BEFORE|AFTER) .*?) ON ')) as moment, tgname as name
    from pg_trigger
    where tgrelid = 'jobs'::regclass and not tgisinternal
    order by tgtype & 2 = 0, (tgtype & 1 = 0) = (tgtype & 2 = 0), tgname`);
  const listed = readFileSync(join(ROOT, 'docs/data.md'), 'utf8').matchAll(/^\| (\w.*?) +\| `(jobs_\w+)`/gm);
  expect(Array.from(listed, ([, moment, name]) => `${name} ${moment}`)).toEqual(
    rows.map(({ moment, name }) => `${name} ${moment}`),
  );
});
