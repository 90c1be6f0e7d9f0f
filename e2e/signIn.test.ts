import { expect, test, vi } from 'vitest';
import { businesses, DEMO_DOMAIN } from '../local/demo/businesses.ts';
import { freshDemo } from './support/demo.ts';
import type { Phone } from './support/phone.ts';
import { openSetting } from './support/settings.ts';
import { untilSignedOut, signIn, signOut } from './support/signIn.ts';

const demo = freshDemo();

const ownersHome = (phone: Phone) => phone.getByRole('img', { name: 'Tavrel' });
const crewsHome = (phone: Phone) => phone.getByRole('heading', { name: 'My Run' });

/** Runs in the page. */
async function storedTexts(): Promise<string> {
  const done = <Value>(request: IDBRequest<Value>) =>
    new Promise<Value>((resolve) => request.addEventListener('success', () => resolve(request.result)));
  const database = await done(indexedDB.open('tavrel'));
  const texts = await done(database.transaction('storage').objectStore('storage').getAll());
  database.close();
  return texts.join('\n');
}

test('each member who signs in on a phone lands where they work', async () => {
  const phone = await demo.newPhone();
  for (const [login, home] of [
    ['owner', ownersHome],
    ['office', ownersHome],
    ['crew', crewsHome],
    ['owner.uk', ownersHome],
  ] as const) {
    await signIn(phone, login);
    await home(phone).waitFor();
    await signOut(phone);
  }
  await signIn(phone, 'former');
  await phone.getByRole('heading', { name: 'Account Deactivated' }).waitFor();
  await phone.getByRole('button', { name: 'Sign out' }).tap();
  await untilSignedOut(phone);
});

test('on a slow line the app shows that it opens, from the sign-in until it has', async () => {
  const phone = await demo.newPhone();
  const answers = Promise.withResolvers<void>();
  await phone.route('**/rest/v1/business_members?*', async (route) => {
    await answers.promise;
    await route.continue();
  });
  await signIn(phone, 'owner');
  await phone.getByText('Loading Tavrel').waitFor();
  answers.resolve();
  await ownersHome(phone).waitFor();
  await phone.getByText('Loading Tavrel').waitFor({ state: 'detached' });
});

test('a sign-out by hand leaves nothing of the business on the device', async () => {
  const phone = await demo.phoneOf('owner');
  const { home_address, bank_account } = businesses.AU.business;
  const { rows } = await demo.backend.regions.AU.db.query('select name from clients');
  const secrets = [home_address, bank_account, ...rows.map(({ name }) => name)];
  const held = async () => {
    const stored = await phone.evaluate(storedTexts);
    return secrets.filter((secret) => stored.includes(secret));
  };
  await vi.waitFor(async () => {
    const found = await held();
    expect(found).toEqual(expect.arrayContaining([home_address, bank_account]));
    expect(found.length, 'with a client').toBeGreaterThan(2);
  });
  await signOut(phone);
  await untilSignedOut(phone);
  expect(await held()).toEqual([]);
});

test('after a night without a network the member can work, or sign out for good', async () => {
  const phone = await demo.phoneOf('crew');
  await crewsHome(phone).waitFor();
  await phone.waitForLoadState('networkidle');
  await phone.setOnline(false);
  await phone.context().clock.fastForward('24:00:00'); // the session has expired by now
  await phone.reload();
  const notice = (await phone.getByText('Reconnecting — showing saved data').boundingBox())!;
  expect((await crewsHome(phone).boundingBox())!.y).toBeGreaterThan(notice.y + notice.height);

  await signOut(phone);
  await untilSignedOut(phone);
  await phone.reload();
  await untilSignedOut(phone);
  await phone.setOnline(true);
  await signIn(phone, 'owner');
  await ownersHome(phone).waitFor();
});

test('a session that the backend ended leads to the sign-in, which says why', async () => {
  const phone = await demo.phoneOf('owner');
  await ownersHome(phone).waitFor();
  await demo.backend.regions.AU.db.query('delete from auth.sessions');
  await phone.context().clock.fastForward('24:00:00');
  await phone.getByText('Session Expired Please sign in again.').waitFor();
  await untilSignedOut(phone);
});

test('an account that lives in another region is asked to sign in there', async () => {
  const { url, keys } = demo.backend.regions.UK;
  const uk = { region: 'UK', url, anonKey: keys.anonKey };
  demo.backend.faults.next({ path: '/functions/v1/region-resolver/resolve' }, { status: 200, body: uk });
  const phone = await demo.phoneOf('owner');
  await untilSignedOut(phone);
  const email = phone.getByLabel('Email address');
  await vi.waitFor(async () => expect(await email.inputValue()).toBe(`owner@${DEMO_DOMAIN}`));
  await signIn(phone, 'owner.uk');
  await ownersHome(phone).waitFor();
});

test('the app speaks the chosen language at once, and after a restart', async () => {
  const phone = await demo.phoneOf('owner');
  await openSetting(phone, 'Language');
  await phone.getByRole('radio', { name: 'Español' }).tap();
  await phone.getByRole('heading', { name: 'Idioma' }).waitFor();
  expect(await phone.locator('html').getAttribute('lang')).toBe('es');
  await phone.getByRole('button', { name: 'Avisos' }).tap();
  await phone.getByRole('button', { name: /por facturar$/ }).waitFor();
  await phone.getByRole('button', { name: 'Cerrar', exact: true }).tap();
  await phone.getByRole('button', { name: 'Atrás' }).tap();
  await phone.getByRole('button', { name: 'Menú' }).tap();
  await phone.getByRole('dialog').getByRole('button', { name: 'Cotizaciones' }).waitFor();
  await phone.reload();
  await phone.getByRole('button', { name: 'Ajustes' }).waitFor();

  // The longest words have room on the smallest phone.
  await phone.setViewportSize({ width: 320, height: 568 });
  await phone.getByRole('button', { name: 'Menú' }).tap();
  const [long, short] = await Promise.all(
    ['Kilometraje', 'Gastos'].map((word) => phone.getByText(word, { exact: true }).boundingBox()),
  );
  expect(long!.height).toBe(short!.height);
});

test("the browser's way back leads to the screen before", async () => {
  const phone = await demo.phoneOf('owner');
  await openSetting(phone, 'Alerts');
  await phone.getByRole('heading', { name: 'Alerts' }).waitFor();
  await phone.goBack();
  await phone.getByRole('heading', { name: 'Settings' }).waitFor();
  // The settings are still open: they get back their entry in the browser's history, a moment later.
  await expect.poll(() => phone.evaluate(() => window.history.state.entry)).toBe(2);
  await phone.goBack();
  await ownersHome(phone).waitFor();
});
