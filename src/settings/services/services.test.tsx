/*
 * Runs the services screen against a test backend with a real table behind it, from taps to stored
 * rows. Each test starts with one service, Mowing at 50, already loaded and on the screen. Direct
 * SQL plays the part of another phone: it changes rows without the screen knowing. Answers to
 * dialogs come from `phone.ask`, and messages to the owner collect in `phone.toasts`.
 */
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { field, type } from '../../../tests/support/fields';
import { ownerSettings } from '../../../tests/support/ownerSettings';
import { people } from '../../../tests/support/people';
import { aClient, aJob } from '../../../tests/support/records';
import '../../../tests/support/screens';
import { findAndPress, press } from '../../../tests/support/taps';
import { t } from '@/i18n/messages';
import { queueJobChange } from '@/jobs/writes/writeJob';
import { settingsStore } from '../screen/store';
import { ServicesView } from '../screen/views/ServicesView';

const backend = freshBackend();
const phone = ownerSettings(backend);
const sql = (text: string) => backend.regions.AU.db.query(text);

// The store must load after the row is inserted and before the view is drawn. The faults are reset
// last, so that requests of the preparation don't count in a test.
beforeEach(async () => {
  await sql('delete from user_services');
  await backend.insert('user_services', [
    { user_id: people.owner.id, service_name: 'Mowing', default_price: 50, duration_minutes: 30 },
  ]);
  await settingsStore().fetchInitialData();
  backend.faults.reset();
  render(<ServicesView />);
});
afterEach(cleanup);

const isClosed = () => expect.poll(() => screen.queryByRole('dialog')).toBeNull();
/**
 * Reads the table and not the screen, which could hide a service that was stored twice.
 */
const listed = async () =>
  (await sql('select service_name as name from user_services order by 1')).rows.map(({ name }) => name);

test('a service is added once, however often the owner has to tap', async () => {
  press(t('settings.addServicePreset'));
  type(t('settings.serviceNamePlaceholder'), 'Edging');
  type(t('quickAdd.price'), '20');
  // The row is stored but the phone doesn't hear of it. That is why one failure is reported while
  // Edging is already in the table.
  backend.faults.next({ method: 'POST', path: '/rest/v1/user_services' }, 'lost-answer');
  press('ADD');
  press('ADD');
  await expect.poll(() => phone.toasts).toHaveLength(1);
  expect(await listed()).toEqual(['Edging', 'Mowing']);
  await screen.findByRole('button', { name: /^Edging/ });

  // The form is still open for the same service. Another ADD must therefore rename the stored row:
  // two services remain, not three.
  type(t('settings.serviceNamePlaceholder'), 'Lawn edging');
  await findAndPress('ADD');
  await screen.findByRole('button', { name: /^Lawn edging/ });
  expect(await listed()).toEqual(['Lawn edging', 'Mowing']);
});

async function price(amount: string): Promise<void> {
  press(/^Mowing/);
  type(t('quickAdd.price'), amount);
  press('SAVE');
  await isClosed();
  // The space after the amount keeps a price from matching the start of a longer one.
  await screen.findByRole('button', { name: new RegExp(`^Mowing.*\\$${amount} `) });
}

test('a new price reaches the visits of series that cost the old one', async () => {
  const series = { service_type: 'Mowing', price: 50, frequency: 'Weekly', end_after_visits: 1 };
  const visits: string[] = [];
  // The first three visits match. The others have another price, no series, or a price changed
  // offline; the last one's name differs just in its capital, which wouldn't keep it out.
  for (const fields of [{}, {}, {}, { price: 60 }, { frequency: null }, { service_type: 'mowing' }]) {
    visits.push((await phone.job({ ...series, ...fields })).id);
  }
  // A price that was changed offline
  await queueJobChange({ id: visits[5]!, patch: { price: 45 } });

  await price('55');
  expect(phone.ask.mock.lastCall![0]).toMatchObject({
    title: t('settings.updateRecurringJobsTitle'),
    confirmText: 'Update 3',
  });
  const pricesOf = async () => (await Promise.all(visits.map(phone.read))).map((visit) => visit.price);
  expect(await pricesOf()).toEqual([55, 55, 55, 60, 50, 45]);
  expect(phone.toasts).toEqual(['Updated 3 job(s) to $55.']);

  // With the three from before, 503 visits now cost 55. The number of requests must not grow with
  // them.
  const client = aClient();
  await backend.insert('clients', [client]);
  await backend.insert(
    'jobs',
    Array.from({ length: 500 }, () => aJob({ ...series, client_id: client.id, price: 55 })),
  );
  backend.faults.reset();
  await price('58');
  // One request counts the visits, and one changes them.
  expect(backend.faults.requests({ path: /jobs|service_price/ })).toHaveLength(2);
  expect(phone.toasts.at(-1)).toBe('Updated 503 job(s) to $58.');

  // Declining concerns the visits alone: the service costs 70 afterwards, while they stay at 58.
  phone.ask.mockResolvedValue(false);
  await price('70');
  expect(await pricesOf()).toEqual([58, 58, 58, 60, 50, 45]);
});

test('a service that another phone has deleted isn’t said to be changed', async () => {
  press(/^Mowing/);
  type(t('quickAdd.price'), '55');
  await sql('delete from user_services');
  press('SAVE');
  await expect.poll(() => phone.toasts).toEqual([t('settings.couldNotUpdateService')]);
  // The form stays open with the typed price, so the owner's input isn't lost.
  expect(field(t('quickAdd.price')).value).toBe('55');
});

test('a price that another phone has set stays, unless the owner replaces it', async () => {
  // The form reads an empty length as the usual one, which the owner hasn't chosen.
  await sql('update user_services set duration_minutes = null');
  await settingsStore().fetchInitialData();
  press(/^Mowing/);
  // The form still holds 50, but the owner changes just the name. The price isn't part of the
  // edit, so 60 stays, and there is no new price to offer to visits.
  await sql('update user_services set default_price = 60');
  type(t('settings.serviceNamePlaceholder'), 'Lawns');
  press('SAVE');
  await screen.findByRole('button', { name: /^Lawns.*\$60 / });
  expect(phone.ask).not.toHaveBeenCalled();

  await isClosed();
  press(/^Lawns/);
  await sql('update user_services set default_price = 65');
  type(t('quickAdd.price'), '70');
  // Now both sides have changed the price, so the owner is asked. Answer 1 is the second item,
  // which keeps 65. As the typed 70 wasn't saved, no question about visits follows.
  phone.ask.mockResolvedValueOnce(1);
  press('SAVE');
  await screen.findByRole('button', { name: /^Lawns.*\$65 / });
  expect(phone.ask.mock.calls).toMatchObject([
    [{ items: [{ label: 'Save mine: $70' }, { label: 'Keep what is saved: $65' }] }],
  ]);
});

// A visit holds the service's name as text, so it keeps it and isn't archived when the service
// goes.
test('a deleted service leaves its visits', async () => {
  const visit = await phone.job({ service_type: 'Mowing' });
  press('Delete, Mowing');
  await expect.poll(() => screen.queryByRole('button', { name: /^Mowing/ })).toBeNull();
  expect(await listed()).toEqual([]);
  expect(await phone.read(visit.id)).toMatchObject({ archived: false, service_type: 'Mowing' });
});
