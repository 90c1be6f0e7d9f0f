import { beforeAll } from 'vitest';
import type { TestBackend } from './backend.ts';

/**
 * Lets crew write hours of any time. The database goes by the real clock, while the phones of many tests live on a day
 * of their own. Call it at the top of the file, after `freshBackend`.
 */
export const allowHoursOfAnyDay = (backend: TestBackend): void =>
  beforeAll(async () => {
    for (const { db } of Object.values(backend.regions)) {
      await db.query(
        "create or replace function private.hours_open() returns tstzrange language sql as $$ select '(,)'::tstzrange $$",
      );
    }
  });
