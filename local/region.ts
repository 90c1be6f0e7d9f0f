import type { Pool } from 'pg';
import { REGIONS, type Region } from '../supabase/functions/_shared/regions.ts';
import type { RegionKeys } from './keys.ts';
import type { Apple } from './outside/apple.ts';
import type { Banks } from './outside/banks/banks.ts';
import type { CardProcessor } from './outside/cards/processor.ts';
import type { Outbox } from './outside/outbox.ts';

/** A part of the backend on this machine: a request in, its answer out. */
export type Service = (request: Request) => Promise<Response>;

export { REGIONS, type Region };

/** What the services of one region share. */
export interface RegionSetup {
  region: Region;
  /** The address that the app knows, such as http://localhost:4601. */
  url: string;
  /** Connected as `postgres`, so row security decides only within `asCaller`. */
  db: Pool;
  keys: RegionKeys;
  /** The folder that holds the bytes of the region's buckets. */
  filesDir: string;
  outbox: Outbox;
  /** The stand-in for the card processor, which tests read and steer. */
  cards: CardProcessor;
  /** The stand-in for owners' banks, which tests read and steer. */
  banks: Banks;
  /** The accounts at Apple that people sign in with. */
  apple: Apple;
  /** What edge functions read through `env`. */
  settings: Record<string, string>;
}
