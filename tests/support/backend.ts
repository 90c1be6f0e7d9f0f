import { randomUUID } from 'node:crypto';
import { createClient, type Session, type SupabaseClient } from '@supabase/supabase-js';
import { afterAll, aroundEach, beforeAll } from 'vitest';
import { startSession } from '../../local/auth/sessions.ts';
import type { Backend } from '../../local/backend.ts';
import { routeOwnHosts } from '../../local/http.ts';
import type { Region } from '../../local/region.ts';
import { insertRows, type NewRow, type TableName } from '../../local/rows.ts';
import type { Database } from '../../src/core/database.ts';
import { openCopy } from './copies.ts';
import { people, type PersonName } from './people.ts';

type Tables = Database['public']['Tables'];

/** Tests also send what the app wouldn't. */
type AnyColumns<T extends TableName> = Omit<Tables[T], 'Insert' | 'Update'> & {
  Insert: Tables[T]['NewRow'];
  Update: Partial<Tables[T]['Row']>;
};

export type TestBackendClient = SupabaseClient<{
  public: Omit<Database['public'], 'Tables'> & { Tables: { [T in TableName]: AnyColumns<T> } };
}>;

/** For `faults`: the function that tells the app in which region an address has its account. */
export const REGION_RESOLVER = { at: 'AU', path: /\/region-resolver\// } as const;

export interface TestBackend extends Backend {
  /** The real client, signed in as a member of the small business, as a stranger or as nobody. */
  clientFor(who?: PersonName | 'nobody', region?: Region): Promise<TestBackendClient>;
  /** Adds rows past all rights; builders such as `aClient` make them. */
  insert<T extends TableName>(table: T, rows: NewRow<T>[], region?: Region): Promise<void>;
}

/**
 * A backend of its own for a test file, with a fresh copy of the small business in each region; `fetch`
 * reaches it at the regions' usual addresses. Call it at the top of the file and use the answer inside tests.
 */
export function freshBackend(): TestBackend {
  const backend = {} as TestBackend;
  let stopRouting = () => {};

  beforeAll(async () => {
    Object.assign(backend, await openCopy('business'), {
      async clientFor(who = 'nobody', region = 'AU') {
        const setup = backend.regions[region];
        const session = who === 'nobody' ? null : await startSession(setup, people[who].id);
        return createClient(setup.url, setup.keys.anonKey, {
          // A storage of its own, or the app under test would hear of this sign-in.
          auth: { storageKey: randomUUID(), storage: storageWith(session), autoRefreshToken: false },
          db: { retry: false },
        });
      },
      async insert(table, rows, region = 'AU') {
        const { db } = backend.regions[region];
        await insertRows(db, table, rows);
        // A hosted database does this by itself. Without it, queries for many rows take seconds.
        if (rows.length > 100) await db.query('analyze');
      },
    } satisfies Pick<TestBackend, 'clientFor' | 'insert'>);
    stopRouting = routeOwnHosts(backend.hosts);
  });
  // Waits for all requests of a test. Otherwise they would disturb the next one.
  aroundEach(async (runTest) => {
    try {
      await runTest();
    } finally {
      await backend.settle();
    }
  });
  afterAll(async () => {
    await backend.close();
    stopRouting();
  });

  return backend;
}

function storageWith(session: Session | null) {
  let stored = session && JSON.stringify(session);
  return {
    getItem: () => stored,
    setItem: (_key: string, value: string) => void (stored = value),
    removeItem: () => void (stored = null),
  };
}
