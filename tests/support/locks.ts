import type { Pool } from 'pg';
import { vi } from 'vitest';

/** Waits until some request is blocked by another transaction's lock. */
export const untilOneWaits = (db: Pool): Promise<unknown> =>
  vi.waitUntil(
    async () =>
      (
        await db.query(
          `select from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`,
        )
      ).rowCount,
  );
