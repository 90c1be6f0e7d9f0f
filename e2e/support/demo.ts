import { chromium, type Browser } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest';
import { hostOf, PLACES } from '../../local/addresses.ts';
import { startSession } from '../../local/auth/sessions.ts';
import { findUser } from '../../local/auth/users.ts';
import type { Backend, Hosts } from '../../local/backend.ts';
import { findBrowser } from '../../local/chromium.ts';
import { businesses, DEMO_DOMAIN } from '../../local/demo/businesses.ts';
import { loadDemo } from '../../local/demo/loadDemo.ts';
import { routeOwnHosts, serve, type HttpServer } from '../../local/http.ts';
import { REGIONS, type Region } from '../../local/region.ts';
import { WEB_APP, webAppService } from '../../local/webApp.ts';
import { openCopy } from '../../tests/support/copies.ts';
import { keepEvidence } from './evidence.ts';
import { openPhone, type Phone } from './phone.ts';

interface Demo {
  /** Of the running test alone. Its `faults` can make any request fail. */
  backend: Backend;
  /** A phone on which a member of a demo business is signed in, such as "owner" or "crew.us". */
  phoneOf(login: string): Promise<Phone>;
  /** A phone that has never seen the app. */
  newPhone(region?: Region): Promise<Phone>;
}

/**
 * Gives each test of the file the demo businesses as they are in the morning, and phones to use them.
 * Call it at the top of the file.
 */
export function freshDemo(): Demo {
  const hosts: Hosts = {};
  let backend: Backend;
  let server: HttpServer;
  let browser: Browser;
  let stopRouting = () => {};

  beforeAll(async () => {
    server = await serve(hosts, 0);
    stopRouting = routeOwnHosts(hosts); // for the backend's own functions
    // The addresses are fixed in the app: each file's browser takes them to its own server.
    const rules = PLACES.map((place) => `MAP ${hostOf(place)} 127.0.0.1:${server.port}`);
    browser = await chromium.launch({
      executablePath: findBrowser(),
      args: [`--host-resolver-rules=${rules.join()}`],
    });
  });
  afterAll(async () => {
    stopRouting();
    await browser.close();
    await server.close();
  });

  beforeEach(async () => {
    backend = await openCopy('empty');
    await Promise.all(REGIONS.map((region) => loadDemo(backend.regions[region])));
    Object.assign(hosts, backend.hosts, { [hostOf('app')]: webAppService(WEB_APP) });
  });
  afterEach(async ({ task }) => {
    await keepEvidence(browser.contexts(), task);
    await Promise.all(browser.contexts().map((context) => context.close()));
    await backend.close();
  });

  return {
    get backend() {
      return backend;
    },
    async phoneOf(login) {
      const email = `${login}@${DEMO_DOMAIN}`;
      const region = REGIONS.find((code) => businesses[code].people.some((person) => person.email === email));
      if (!region) throw new Error(`No demo business has a member ${email}`);
      const { url, keys, db } = backend.regions[region];
      const { id } = (await findUser(db, 'email', email))!;
      return openPhone(browser, region, {
        '@tavrel_region_config': { region, url, anonKey: keys.anonKey },
        [`sb-${region.toLowerCase()}-auth-token`]: await startSession(backend.regions[region], id),
      });
    },
    newPhone: (region = 'AU') => openPhone(browser, region),
  };
}
