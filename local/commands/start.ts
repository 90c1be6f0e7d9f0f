import { addressOf, hostOf, PLACES, portOf } from '../addresses.ts';
import { forEachRegion, openBackend, type Hosts } from '../backend.ts';
import { prepareDatabase } from '../databases.ts';
import { businesses, DEMO_ACCOUNTANT, DEMO_PASSWORD } from '../demo/businesses.ts';
import { DEMO_CLIENT } from '../demo/clients.ts';
import { loadDemo } from '../demo/loadDemo.ts';
import { DATA_DIR, allRegionKeys } from '../dataDir.ts';
import { routeOwnHosts } from '../http.ts';
import type { RegionKeys } from '../keys.ts';
import { databasesDir, startPostgres } from '../postgres.ts';
import { REGIONS, type Region, type Service } from '../region.ts';
import { startScheduler } from '../scheduler.ts';
import { Trouble } from '../trouble.ts';
import { buildWebApp, WEB_APP, webAppService } from '../webApp.ts';
import type { Command } from './main.ts';
import { takePort } from './takePort.ts';

const start: Command = async ([expoServer], cleanup) => {
  const hosts: Hosts = {};
  const servers = await Promise.all(PLACES.map((place) => takePort(hosts, portOf(place))));

  const keys = await allRegionKeys();
  const [backend, app] = await Promise.all([
    openHomeBackend(keys, cleanup),
    expoServer ? redirectTo(expoServer) : openWebApp(keys),
  ]);
  for (const server of servers) cleanup.defer(server.close);
  Object.assign(hosts, backend.hosts, { [hostOf('app')]: app });
  // Sessions in browsers, and addresses in the data, may date from when the places had names such as `au.localhost`.
  for (const place of PLACES) hosts[`${place.toLowerCase()}.${hostOf('app')}`] = hosts[hostOf(place)]!;
  routeOwnHosts(hosts);

  const regions = Object.values(backend.regions);
  await Promise.all(regions.map((region) => loadDemo(region)));
  cleanup.defer(startScheduler(regions));
  console.log(welcome());
};
export default start;

function welcome(): string {
  const logins = REGIONS.map((region) => {
    const members = businesses[region].people.filter(({ is_active }) => is_active !== false);
    return `  ${region}  ${members.map(({ email }) => email).join('  ')}`;
  });
  return `
Tavrel runs at ${addressOf('app')}

Demo logins, all with the password ${DEMO_PASSWORD}:
${logins.join('\n')}

Pages of the web site, to which a link in an e-mail lets them in:
  ${addressOf('app')}/portal  ${DEMO_CLIENT}, a client
  ${addressOf('app')}/accountant  ${DEMO_ACCOUNTANT}

The e-mails and texts that it sent: ${addressOf('outside')}/outbox
The card payments, and the bank that settles them: ${addressOf('outside')}/card-pages
What members write to support, and the answers: ${addressOf('outside')}/support
Ctrl-C stops it.
`;
}

async function openHomeBackend(keys: Record<Region, RegionKeys>, cleanup: AsyncDisposableStack) {
  const server = await startPostgres(databasesDir(DATA_DIR), { durable: true });
  cleanup.defer(() => server.stop());
  const databases = forEachRegion((region) => region.toLowerCase());
  const notices = new Set<string | undefined>();
  for (const region of REGIONS) notices.add(await prepareDatabase(server, databases[region]));
  for (const notice of notices) if (notice) console.log(notice);
  const backend = openBackend({ server, databases, keys, filesDir: DATA_DIR });
  cleanup.defer(() => backend.close());
  return backend;
}

async function openWebApp(keys: Record<Region, RegionKeys>): Promise<Service> {
  const { ok, output } = await buildWebApp(keys);
  if (!ok) throw new Trouble(`The web app could not be built.\n${output}`);
  return webAppService(WEB_APP);
}

/** Links in e-mails lead to the app's usual address. While Expo serves the app, this redirects them. */
function redirectTo(address: string): Service {
  return async (request) => {
    const { pathname, search } = new URL(request.url);
    return Response.redirect(`${address}${pathname}${search}`);
  };
}
