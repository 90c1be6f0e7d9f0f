import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { Temporal } from 'temporal-polyfill';
import { addressOf, hostOf } from '../addresses.ts';
import { findUser } from '../auth/users.ts';
import type { Backend, Hosts } from '../backend.ts';
import { ensureBrowser } from '../chromium.ts';
import { businesses, DEMO_DOMAIN } from '../demo/businesses.ts';
import { loadDemo } from '../demo/loadDemo.ts';
import { allRegionKeys } from '../dataDir.ts';
import { routeOwnHosts, serve } from '../http.ts';
import { forecast } from '../outside/weather.ts';
import { allowOwnPages } from '../origins.ts';
import { newPhone, openBrowser, signedInStorage } from '../phone.ts';
import { openScratchBackend } from '../scratchBackend.ts';
import { ROOT } from '../tools.ts';
import { Trouble } from '../trouble.ts';
import { buildWebApp, WEB_APP, webAppService } from '../webApp.ts';
import type { Command } from './main.ts';

const FOLDER = join(ROOT, 'docs/screenshots');

/** Always the same morning, so that a picture changes only with the app or the demo. */
const NOW = Temporal.ZonedDateTime.from(`2026-11-24T07:00[${businesses.AU.business.tzid}]`);

interface Picture {
  name: string;
  login: string;
  /** Goes from the home screen to what the picture shows. */
  open: (phone: Page) => Promise<void>;
}

const PICTURES: Picture[] = [
  {
    name: 'day-run',
    login: 'owner',
    async open(phone) {
      await button(phone, 'Show map').tap();
      await button(phone, /^Mitch/).tap();
      await phone.getByTestId('run-plan-day').tap();
      await button(phone, /^Optimi/).tap();
      await phone.getByText(/^Optimised/).waitFor();
    },
  },
  {
    name: 'calendar',
    login: 'owner',
    async open(phone) {
      await fromMenu(phone, 'Calendar');
      await phone.getByText(/^Capacity includes/).waitFor();
    },
  },
  {
    name: 'client',
    login: 'owner',
    async open(phone) {
      await fromMenu(phone, 'Clients');
      await phone.getByTestId('client-row').getByText('Sophie Nguyen').tap();
      await phone.getByText('Next visit').waitFor();
    },
  },
  {
    name: 'invoice',
    login: 'owner',
    async open(phone) {
      await phone.getByRole('group', { name: 'Margaret Ellison' }).getByText('Invoice').tap();
      await button(phone, /^SEND INVOICE/).waitFor();
    },
  },
  {
    name: 'tax-report',
    login: 'owner',
    async open(phone) {
      await fromMenu(phone, 'Tax');
      await phone.getByText(/^Net GST/).waitFor();
    },
  },
  { name: 'crew-run', login: 'crew', open: (phone) => button(phone, 'Got it').tap() },
];

const button = (phone: Page, name: string | RegExp) => phone.getByRole('button', { name });

async function fromMenu(phone: Page, entry: string): Promise<void> {
  await button(phone, /^Menu/).tap();
  await phone
    .getByRole('dialog')
    .getByRole('button', { name: new RegExp(`^${entry}`) })
    .tap();
}

/** Takes the README's pictures of the app, or only those that are named. They show a fresh demo business. */
const screenshots: Command = async (names, cleanup) => {
  const unknown = names.filter((name) => !PICTURES.some((picture) => picture.name === name));
  if (unknown.length) throw new Trouble(`There is no picture named ${unknown.join(', ')}.`);
  const browserFound = await ensureBrowser();
  if (!browserFound.ok) throw new Trouble(browserFound.output);
  const keys = await allRegionKeys();
  const app = await buildWebApp(keys);
  if (!app.ok) throw new Trouble(`The web app could not be built.\n${app.output}`);

  const backend = await openScratchBackend(keys, cleanup);
  await loadDemo(backend.regions.AU, NOW.toInstant());
  const hosts = hostsOn(backend);
  cleanup.defer(routeOwnHosts(hosts));
  const server = await serve(hosts, 0);
  cleanup.defer(() => server.close());
  const browser = await openBrowser(server.port);
  cleanup.defer(() => browser.close());

  mkdirSync(FOLDER, { recursive: true });
  for (const { name, login, open } of PICTURES) {
    if (names.length && !names.includes(name)) continue;
    const setup = backend.regions.AU;
    const user = await findUser(setup.db, 'email', `${login}@${DEMO_DOMAIN}`);
    const stored = await signedInStorage(setup, user!.id);
    const context = await newPhone(browser, 'AU', NOW, stored, { deviceScaleFactor: 2 });
    const phone = await context.newPage();
    await phone.goto(addressOf('app'));
    await open(phone);
    writeFileSync(join(FOLDER, `${name}.webp`), await pictureOf(phone));
    await context.close();
  }
  return 0;
};
export default screenshots;

/** The weather stand-in's forecast begins today. Here it begins on the day of the pictures. */
function hostsOn({ hosts }: Backend): Hosts {
  const outside = hosts[hostOf('outside')]!;
  const weather = allowOwnPages(async (request) => forecast(request, NOW.toInstant()));
  return {
    ...hosts,
    [hostOf('app')]: webAppService(WEB_APP),
    [hostOf('outside')]: (request) =>
      new URL(request.url).pathname.startsWith('/weather/') ? weather(request) : outside(request),
  };
}

async function pictureOf(phone: Page): Promise<Buffer> {
  await atRest(phone);
  await phone.clock.fastForward('00:20'); // until short notices have disappeared
  return atRest(phone);
}

/** Takes a picture of the screen once nothing has changed for a second. */
async function atRest(phone: Page): Promise<Buffer> {
  for (let last: Buffer | undefined; ;) {
    const next = await phone.screenshot({ type: 'webp', quality: 90, animations: 'disabled' });
    if (last?.equals(next)) return next;
    last = next;
    await phone.waitForTimeout(1000);
  }
}
