import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { addressOf, hostOf, type Place, regionAddresses } from './addresses.ts';
import { authService } from './auth/auth.ts';
import { ConnectionCut, createFaults, type Faults } from './faults.ts';
import { backgroundWork, functionService } from './functions.ts';
import { behindGateway } from './gateway.ts';
import { outsideKey, type RegionKeys } from './keys.ts';
import { createApple } from './outside/apple.ts';
import { createBanks } from './outside/banks/banks.ts';
import { createCardProcessor } from './outside/cards/processor.ts';
import { createOutbox } from './outside/outbox.ts';
import { allowOwnPages } from './origins.ts';
import { outsideService, outsideSettings } from './outside/outside.ts';
import { connect, type PostgresServer } from './postgres.ts';
import { REGIONS, type Region, type RegionSetup, type Service } from './region.ts';
import { restService } from './rest/rest.ts';
import { storageService } from './storage/storage.ts';

/** The services by host and port, such as "localhost:4601". */
export type Hosts = Record<string, Service>;

export interface Backend {
  regions: Record<Region, RegionSetup>;
  /** All services except the app, which the caller serves. */
  hosts: Hosts;
  faults: Faults;
  /** Drops all planned faults, and waits until no request is running. */
  settle(): Promise<void>;
  /** Waits until the last requests have ended. */
  close(): Promise<void>;
}

const QUIET_LOOKS = 5;

interface BackendOptions {
  server: Pick<PostgresServer, 'socketDir'>;
  /** One opened database for each region. */
  databases: Record<Region, string>;
  keys: Record<Region, RegionKeys>;
  filesDir: string;
}

/** The whole backend of this machine, without a port: `serve` and `routeOwnHosts` make it reachable. */
export function openBackend({ server, databases, keys, filesDir }: BackendOptions): Backend {
  const faults = createFaults();
  const regions = forEachRegion((region): RegionSetup => {
    const own = { region, keys: keys[region], db: connect(server, databases[region]) };
    const cards = createCardProcessor(region, own.keys, join(filesDir, `cards-${region}.json`));
    return {
      ...own,
      url: addressOf(region),
      filesDir: join(filesDir, region),
      outbox: createOutbox(),
      cards,
      banks: createBanks({ ...own, file: join(filesDir, `banks-${region}.json`), cardEvents: cards.events }),
      apple: createApple(),
      settings: {
        SUPABASE_URL: addressOf(region),
        SUPABASE_SECRET_KEYS: JSON.stringify({ default: own.keys.serviceRoleKey }),
        SITE_URL: addressOf('app'),
        SITE_KEY: outsideKey('site', 'all', keys.AU),
        MODEL_COMPANY: 'Sample Labs',
        READING_MODEL: 'stand-in',
        ...(region === 'AU' && regionAddresses(keys)),
        ...outsideSettings(region, own.keys),
      },
    };
  });

  const services: Partial<Record<Place, Service>> = {
    ...forEachRegion((region) => regionService(regions[region])),
    outside: outsideService(regions),
  };
  const running = new Set<Promise<Response>>();
  let isClosed = false;
  const untilClosed = (service: Service): Service => {
    return async (request) => {
      if (isClosed) throw new ConnectionCut();
      const answer = service(request).finally(() => running.delete(answer));
      running.add(answer);
      return answer;
    };
  };
  const hosts = Object.fromEntries(
    Object.entries(services).map(([place, service]) => [
      hostOf(place as Place),
      untilClosed(allowOwnPages(faults.wrap(answerFailures(service)))),
    ]),
  );
  async function settle() {
    faults.reset();
    // A client that just got an answer may send its next request a moment later.
    for (let quiet = 0; quiet < QUIET_LOOKS; quiet++) {
      if (running.size) quiet = 0;
      await Promise.allSettled([...running, backgroundWork()]);
      await sleep(1);
    }
  }
  return {
    regions,
    hosts,
    faults,
    settle,
    async close() {
      // The app sends some requests by itself, such as diagnostics: they would find the databases gone.
      await settle();
      isClosed = true;
      await Promise.all(REGIONS.map((region) => regions[region].db.end()));
    },
  };
}

export function forEachRegion<T>(make: (region: Region) => T): Record<Region, T> {
  return Object.fromEntries(REGIONS.map((region) => [region, make(region)])) as Record<Region, T>;
}

function regionService(setup: RegionSetup): Service {
  const parts: Record<string, Service> = {
    '/rest/v1/': behindGateway(setup, restService(setup)),
    '/auth/v1/': behindGateway(setup, authService(setup)),
    '/storage/v1/': storageService(setup),
    '/functions/v1/': functionService(setup),
  };
  return async (request) => {
    const { pathname } = new URL(request.url);
    const prefix = Object.keys(parts).find((start) => pathname.startsWith(start));
    return prefix ? parts[prefix]!(request) : Response.json({ message: 'Not found' }, { status: 404 });
  };
}

/** Answers our own errors with status 500. Otherwise browsers would report a dead network. */
function answerFailures(service: Service): Service {
  return async (request) => {
    try {
      return await service(request);
    } catch (error) {
      if (error instanceof ConnectionCut || request.signal.aborted) throw error;
      console.error(error);
      return Response.json({ message: 'Internal server error' }, { status: 500 });
    }
  };
}
