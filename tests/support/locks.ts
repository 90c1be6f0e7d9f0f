import type { Pool } from 'pg';
import { vi } from 'vitest';

/** Until some request waits for what another transaction has locked. */
export const untilOneWaits = (db: Pool): Promise<unknown> =>
  vi.waitUntil(
    async () =>
      (
        await db.query(
          `select from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`,
        )
      ).rowCount,
    10_000,
  );
