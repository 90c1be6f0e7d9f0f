import { chromium, type Browser } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest';
import { hostOf, PLACES } from '../../local/addresses.ts';
import type { Backend, Hosts } from '../../local/backend.ts';
import { findBrowser } from '../../local/chromium.ts';
import { loadDemo } from '../../local/demo/loadDemo.ts';
import { serve, type HttpServer } from '../../local/http.ts';
import { REGIONS, type Region } from '../../local/region.ts';
import { WEB_APP, webAppService } from '../../local/webApp.ts';
import { openCopy } from '../../tests/support/copies.ts';
import { keepEvidence } from './evidence.ts';
import { takePhone, type Phone } from './phone.ts';

interface Demo {
  /** Of the running test alone. */
  backend: Backend;
  /** A phone that has never seen the app, where the region's demo business is. */
  phone(region?: Region): Promise<Phone>;
}

/**
 * Gives each test of the file the demo business as it is in the morning, and phones to use it. Call it at
 * the top of the file.
 */
export function freshDemo(): Demo {
  const hosts: Hosts = {};
  const demo = {} as Demo;
  let server: HttpServer;
  let browser: Browser;

  beforeAll(async () => {
    server = await serve(hosts, 0);
    // The addresses are fixed in the app: each file's browser takes them to its own server.
    const rules = PLACES.map((place) => `MAP ${hostOf(place)} 127.0.0.1:${server.port}`);
    browser = await chromium.launch({
      executablePath: findBrowser(),
      args: [`--host-resolver-rules=${rules.join()}`],
    });
  });
  afterAll(async () => {
    await browser?.close();
    await server?.close();
  });

  beforeEach(async () => {
    const backend = await openCopy('empty');
    await Promise.all(REGIONS.map((region) => loadDemo(backend.regions[region])));
    Object.assign(hosts, backend.hosts, { [hostOf('app')]: webAppService(WEB_APP) });
    Object.assign(demo, { backend, phone: (region: Region = 'AU') => takePhone(browser, region) });
  });
  afterEach(async ({ task }) => {
    await keepEvidence(browser.contexts(), task);
    await Promise.all(browser.contexts().map((context) => context.close()));
    await demo.backend.close();
  });

  return demo;
}
