import { beforeEach, expect, test } from 'vitest';
import { en } from '../src/i18n/catalog/en.ts';
import { es } from '../src/i18n/catalog/es.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet, untilSheetsSettled } from './support/fingers.ts';
import { card, jobAction } from './support/home.ts';
import { firstCrewBusiness, type FirstCrewBusiness } from './support/firstCrewBusiness.ts';
import type { Phone } from './support/phone.ts';
import { untilSignedOut } from './support/signIn.ts';

const demo = freshDemo();

let joy: FirstCrewBusiness;
let kit: string;
let phone: Phone;

beforeEach(async () => {
  joy = await firstCrewBusiness(demo);
  kit = await joy.hireKit();
  phone = await demo.phoneOfUser(kit, joy.tzid);
  await card(phone, 'Dot').waitFor();
});

test('a job that the owner has finished is not skipped on an older list', async () => {
  const joys = await demo.phoneOfUser(joy.Joy, joy.tzid);
  await button(card(joys, 'Dot'), 'Done').tap();
  const dots = () =>
    joy.query(
      `select status, skip_reason from jobs j join clients c on c.id = client_id
      where j.user_id = $1 and c.name = 'Dot'`,
    );
  const done = [{ status: 'completed', skip_reason: null }];
  await expect.poll(dots).toEqual(done);

  await jobAction(phone, 'Dot', 'Skip');
  await button(sheet(phone), 'Weather').tap();
  await sees(phone, /^This visit changed on another device/);
  await sees(phone, '1/4 done');
  expect(await dots()).toEqual(done);
});

test('a crew member changes the clock PIN, and deletes the account without touching the business', async () => {
  await joy.query(
    `insert into time_entries (business_id, user_id, scheduled_date, clock_in) values ($1, $2, $3, now())`,
    kit,
    joy.days.date(-1),
  );
  await button(phone, 'Settings').tap();
  await phone.setViewportSize({ width: 320, height: 640 });
  await button(phone, 'Change Clock PIN').tap();
  const left = async (digit: string) => (await button(sheet(phone), digit).boundingBox())!.x;
  expect(await left('4'), 'the fourth key begins the second row').toBe(await left('1'));
  for (const request of ['Choose a 4-digit PIN', 'Enter it again to confirm']) {
    await sees(phone, request);
    for (let i = 0; i < 4; i += 1) await button(sheet(phone), '9').tap();
  }
  await sees(phone, /^Clock PIN updated/);

  await button(phone, 'Delete account').tap();
  await phone.getByRole('radio', { name: 'Something else' }).tap();
  const goOn = button(sheet(phone), 'Continue');
  await enter(phone.getByLabel('What did we do wrong, or what was missing?'), ' I retire. ');
  expect(await goOn.isDisabled()).toBe(true);
  await phone.getByRole('textbox').fill('I retire now');
  await goOn.tap();
  const remove = button(sheet(phone), 'DELETE MY ACCOUNT');
  const word = phone.getByRole('textbox', { name: 'DELETE' });
  await enter(word, 'delete');
  expect(await remove.isDisabled()).toBe(true);
  await word.fill('DELETE');
  await remove.tap();
  await untilSignedOut(phone);
  expect(
    await joy.query(
      `select (select count(*)::int from clients where user_id = $1) as clients,
        (select count(*)::int from time_entries where business_id = $1 and user_id = $2) as shifts,
        (select is_active from business_members where business_id = $1 and user_id = $2) as kit`,
      kit,
    ),
  ).toEqual([{ clients: 6, shifts: 1, kit: false }]);
});

test('the settings show the licences of what the app is made of', async () => {
  await button(phone, 'Settings').tap();
  await button(phone, 'Open-source software').tap();
  await sees(sheet(phone), /^(.*, )?react-dom(,|$)/);
  await sees(sheet(phone), /^The ISC License/);
});

/** All texts of a catalogue, also those of its plurals. */
const textsOf = (part: object | string): string[] =>
  typeof part === 'string' ? [part] : Object.values(part).flatMap(textsOf);

test('the run speaks Spanish, but for the reasons to skip all that is left', async () => {
  const spanish = new Set(textsOf(es));
  const english = textsOf(en)
    .filter((text) => !spanish.has(text))
    .map((text) => RegExp(`^${text.replace(/[.*+?^$()|[\]\\]/g, '\\$&').replace(/\{\w+\}/g, '.+')}$`));
  async function englishTexts() {
    await untilSheetsSettled(phone);
    const shown = await phone.evaluate(() => [
      ...document.body.innerText.split('\n'),
      ...[...document.querySelectorAll('[aria-label]')].map((one) => one.ariaLabel!),
      ...[...document.querySelectorAll('[placeholder]')].map((one) => one.getAttribute('placeholder')!),
    ]);
    return [...new Set(shown.map((text) => text.trim()))].filter((text) =>
      english.some((one) => one.test(text)),
    );
  }

  await phone.addInitScript(() => Object.defineProperty(navigator, 'languages', { value: ['es-US'] }));
  await phone.reload();
  await sees(phone, '0/4 listos');
  expect(await englishTexts()).toEqual([]);
  await button(card(phone, 'Dot'), 'Opciones del trabajo').tap();
  await sees(phone, 'Editar trabajo');
  expect(await englishTexts()).toEqual([]);
  await button(sheet(phone), 'Editar trabajo').tap();
  await sees(phone, 'GUARDAR CAMBIOS');
  expect(await englishTexts()).toEqual([]);
  await button(sheet(phone), 'Cancelar').tap();
  await button(phone, /^Saltar los que quedan/).tap();
  await sees(phone, 'Saltar todos — Motivo');
  expect(await englishTexts()).toEqual([
    'Not Available',
    'Not Needed',
    'No Access',
    'Weather',
    'Client Request',
  ]);
  await button(sheet(phone), 'Otro...').tap();
  expect(await englishTexts()).toEqual([]);
  await button(phone, 'Ajustes').tap();
  await sees(phone, 'Cerrar sesión');
  expect(await englishTexts()).toEqual([]);
});
