import type { Browser } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest';
import { hostOf } from '../../local/addresses.ts';
import { findUser } from '../../local/auth/users.ts';
import type { Backend, Hosts } from '../../local/backend.ts';
import { businesses, DEMO_DOMAIN } from '../../local/demo/businesses.ts';
import { routeOwnHosts, serve, type HttpServer } from '../../local/http.ts';
import { openBrowser, signedInStorage } from '../../local/phone.ts';
import { REGIONS, type Region, type Service } from '../../local/region.ts';
import { WEB_APP, webAppService } from '../../local/webApp.ts';
import { openCopy } from '../../tests/support/copies.ts';
import { demoOfToday } from './demoOfToday.ts';
import { keepEvidence } from './evidence.ts';
import { openPhone, type Phone, type PhoneSetup } from './phone.ts';

interface MemberPhoneSetup extends PhoneSetup {
  /** The home screen offers to record drives. Otherwise the user has declined for good. */
  isOfferedMileage?: boolean;
}

export interface Demo {
  /** Each test has its own. Its `faults` can make any request fail. */
  backend: Backend;
  /** A phone on which a member of a demo business is signed in, such as "owner" or "crew.us". */
  phoneOf(login: string): Promise<Phone>;
  /** The same for somebody whom the test has added, to the Australian backend unless it says otherwise. */
  phoneOfUser(id: string, tzid: string, region?: Region, setup?: MemberPhoneSetup): Promise<Phone>;
  /** A phone that has never seen the app. */
  newPhone(region?: Region, setup?: PhoneSetup): Promise<Phone>;
}

/**
 * Gives each test of the file the demo businesses as they are in the morning, and phones to use them.
 * Call it at the top of the file. `app` serves the web app.
 */
export function freshDemo(app: Service = webAppService(WEB_APP)): Demo {
  const hosts: Hosts = {};
  let backend: Backend;
  let server: HttpServer;
  let browser: Browser;
  let stopRouting = () => {};

  beforeAll(async () => {
    server = await serve(hosts, 0);
    stopRouting = routeOwnHosts(hosts); // for the backend's own functions
    browser = await openBrowser(server.port);
  });
  afterAll(async () => {
    stopRouting();
    await browser.close();
    await server.close();
  });

  beforeEach(async () => {
    backend = await openCopy(await demoOfToday());
    Object.assign(hosts, backend.hosts, { [hostOf('app')]: app });
  });
  afterEach(async ({ task }) => {
    await keepEvidence(browser.contexts(), task);
    await Promise.all(browser.contexts().map((context) => context.close()));
    await backend.close();
  });

  async function signedInPhone(region: Region, userId: string, setup?: MemberPhoneSetup): Promise<Phone> {
    const stored = await signedInStorage(backend.regions[region], userId, setup?.isOfferedMileage);
    return openPhone(browser, region, stored, setup);
  }

  return {
    get backend() {
      return backend;
    },
    async phoneOf(login) {
      const email = `${login}@${DEMO_DOMAIN}`;
      const region = REGIONS.find((code) => businesses[code].people.some((person) => person.email === email));
      if (!region) throw new Error(`No demo business has a member ${email}`);
      const { id } = (await findUser(backend.regions[region].db, 'email', email))!;
      return signedInPhone(region, id);
    },
    phoneOfUser: (id, tzid, region = 'AU', setup = {}) => signedInPhone(region, id, { ...setup, tzid }),
    newPhone: (region = 'AU', setup = {}) => openPhone(browser, region, {}, setup),
  };
}
