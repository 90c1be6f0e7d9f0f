import { join } from 'node:path';
import { addressOf, hostOf, type Place } from './addresses.ts';
import { authService } from './auth/auth.ts';
import { createFaults, type Faults } from './faults.ts';
import { functionService } from './functions.ts';
import type { RegionKeys } from './keys.ts';
import { createOutbox } from './outside/outbox.ts';
import { outsideService } from './outside/outside.ts';
import { connect, type PostgresServer } from './postgres.ts';
import { REGIONS, type Region, type RegionSetup, type Service } from './region.ts';
import { resolverService } from './resolver.ts';
import { restService } from './rest/rest.ts';
import { storageService } from './storage/storage.ts';

/** Host and port, such as "au.localhost:4600", and who answers there. */
export type Hosts = Record<string, Service>;

export interface Backend {
  regions: Record<Region, RegionSetup>;
  /** All but the app itself, which the caller serves. */
  hosts: Hosts;
  faults: Faults;
  close(): Promise<void>;
}

export interface BackendOptions {
  server: Pick<PostgresServer, 'socketDir'>;
  /** One opened database for each region. */
  databases: Record<Region, string>;
  keys: Record<Region, RegionKeys>;
  filesDir: string;
}

/** The whole backend of this machine, without a port: `serve` and `routeOwnHosts` make it reachable. */
export function openBackend({ server, databases, keys, filesDir }: BackendOptions): Backend {
  const faults = createFaults();
  const regions = forEachRegion((region): RegionSetup => ({
    region,
    url: addressOf(region),
    db: connect(server, databases[region]),
    keys: keys[region],
    filesDir: join(filesDir, region),
    outbox: createOutbox(),
    settings: {
      SUPABASE_URL: addressOf(region),
      SUPABASE_ANON_KEY: keys[region].anonKey,
      SUPABASE_SERVICE_ROLE_KEY: keys[region].serviceRoleKey,
      SITE_URL: addressOf('app'),
    },
  }));

  const services: Partial<Record<Place, Service>> = {
    ...forEachRegion((region) => regionService(regions[region])),
    resolver: allowBrowsers(resolverService(regions)),
    outside: allowBrowsers(outsideService(regions)),
  };
  const hosts = Object.fromEntries(
    Object.entries(services).map(([place, service]) => [hostOf(place as Place), faults.wrap(service)]),
  );

  return {
    regions,
    hosts,
    faults,
    async close() {
      await Promise.all(REGIONS.map((region) => regions[region].db.end()));
    },
  };
}

export function forEachRegion<T>(make: (region: Region) => T): Record<Region, T> {
  return Object.fromEntries(REGIONS.map((region) => [region, make(region)])) as Record<Region, T>;
}

function regionService(setup: RegionSetup): Service {
  const parts: Record<string, Service> = {
    '/rest/v1/': restService(setup),
    '/auth/v1/': authService(setup),
    '/storage/v1/': storageService(setup),
    '/functions/v1/': functionService(setup),
  };
  return allowBrowsers(async (request) => {
    const { pathname } = new URL(request.url);
    const prefix = Object.keys(parts).find((start) => pathname.startsWith(start));
    return prefix ? parts[prefix]!(request) : Response.json({ message: 'Not found' }, { status: 404 });
  });
}

const ALLOWED_HEADERS =
  'authorization, apikey, content-type, x-client-info, x-supabase-api-version, prefer, accept-profile, ' +
  'content-profile, x-upsert, cache-control, x-retry-count, x-region';

/** The app's page lies on another host name, so each answer needs the browser's leave. */
function allowBrowsers(service: Service): Service {
  return async (request) => {
    const isPreflight = request.method === 'OPTIONS';
    const response = isPreflight ? new Response(null, { status: 204 }) : await service(request);
    const headers = new Headers(response.headers);
    headers.set('access-control-allow-origin', '*');
    headers.set('access-control-expose-headers', 'content-range, x-supabase-api-version');
    if (isPreflight) {
      headers.set('access-control-allow-methods', 'GET, HEAD, POST, PUT, PATCH, DELETE');
      headers.set('access-control-allow-headers', ALLOWED_HEADERS);
      headers.set('access-control-max-age', '7200');
    }
    return new Response(response.body, { status: response.status, statusText: response.statusText, headers });
  };
}
