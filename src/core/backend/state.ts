import type { SupabaseClient } from '@supabase/supabase-js';
import type { Database } from '@/core/database';
import { buildSettings } from '@/core/buildSettings';
import { REGIONS, type Region } from '../../../supabase/functions/_shared/regions';
import { createListeners } from '../store';

// What the whole app knows of its backend. `requests.ts` and the diagnostics import this file, so it must not import
// anything that sends requests.

export { REGIONS, type Region };

type Tables = Database['public']['Tables'];
/**
 * Makes direct updates of `jobs` a type error, as they would arrive before the job's waiting offline changes. Use
 * `jobs/writes/` instead, which sends those first.
 */
type AppDatabase = {
  public: Omit<Database['public'], 'Tables'> & {
    Tables: Omit<Tables, 'jobs'> & { jobs: Omit<Tables['jobs'], 'Update'> & { Update: never } };
  };
};
export type BackendClient = SupabaseClient<AppDatabase>;

/** A backend project. */
export interface RegionConfig {
  region: Region;
  url: string;
  anonKey: string;
}

/** The region's backend can't be reached, or this build has none. */
export class RegionUnavailableError extends Error {
  constructor() {
    super('region_unavailable');
  }
}

/** The phone can't keep a session or its region, as when its storage is full. */
export class NotStoredError extends Error {}

export const NO_BACKEND_CLIENT =
  'The backend client is not initialised: initRegionalClient must be called first';

let config: RegionConfig | undefined;
let client: BackendClient | undefined;
let clientRegion: Region | undefined;
let revision = 0;

/** The live client. Call this again after each `await`, as a sign-in or a change of region replaces the client. */
export function getClient(): BackendClient {
  if (!client) throw new Error(NO_BACKEND_CLIENT);
  return client;
}

export const findBackendClient = () => client;

export const getRegionConfig = () => config;

/** The backend's region; `getRegion` of `@/i18n/locale` is the phone's. */
export const getRegion = (): Region => config?.region ?? 'AU';

/** Undefined until there is a client. */
export const getClientRegion = () => clientRegion;

export const getRegionalUrl = (): string => (config ?? bundledConfig('AU')).url;

/** Grows each time the client is replaced. */
export const getClientRevision = () => revision;

export const clientReplacedSinceBoot = () => revision > 0;

const { subscribe, notify } = createListeners();

export const subscribeToClientChanges = subscribe;

/** The region's project in this build; null if the build has none, or if `code` is no region. */
export function getBundledRegionConfig(code: string): RegionConfig | null {
  const region = REGIONS.find((known) => known === code);
  try {
    return region ? bundledConfig(region) : null;
  } catch {
    return null;
  }
}

export const bundledConfig = (region: Region): RegionConfig => ({ region, ...buildSettings[region]() });

/** Not by `hostname`, as a developer's machine has all regions at `localhost`. */
export const sessionKeyOf = (url: string) => `sb-${new URL(url).host.split('.')[0]}-auth-token`;

// For `client.ts`, and `guest.ts` on our site

export const setRegionConfigInForce = (next: RegionConfig) => void (config = next);

export function setFirstBackendClient(first: BackendClient, region: Region): void {
  client = first;
  clientRegion = region;
}

export function replaceBackendClient(next: BackendClient, region: Region): void {
  setFirstBackendClient(next, region);
  revision += 1;
  notify();
}
