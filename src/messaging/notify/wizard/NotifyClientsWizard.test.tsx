import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { composerPhone, inDays } from '../../../../tests/support/composer.ts';
import { type } from '../../../../tests/support/fields.ts';
import { setOnline } from '../../../../tests/support/network.ts';
import { findAndPress, isOff, press } from '../../../../tests/support/taps.ts';
import { setCachedCountry, setCachedRole } from '@/core/identity';
import { fetchServerSmsStatus } from '../../serverSms';
import { NotifyClientsModal } from './NotifyClientsModal';

const backend = freshBackend();
const phone = composerPhone(backend);
/** A day's times are estimated only if the places of the business and of all the day's visits are known. */
const HOME = { lat: -27.5, lng: 153 };
beforeAll(async () => {
  await phone.query('update profiles set home_lat = $1, home_lng = $2', HOME.lat, HOME.lng);
});
beforeEach(() => void setOnline(true));
afterEach(cleanup);

/** Returns a function to change the props. */
function open(props: Partial<ComponentProps<typeof NotifyClientsModal>> = {}) {
  const draw = (changed?: typeof props) => (
    <NotifyClientsModal visible onClose={() => {}} {...props} {...changed} />
  );
  const { rerender } = render(draw());
  return (changed?: typeof props) => rerender(draw(changed));
}

const on = (days: number) => ({ scheduled_date: inDays(days) });
const row = (name: string) => screen.getByRole('checkbox', { name: new RegExp(`^${name},`) });
const card = (title: string) => screen.getByRole('radio', { name: new RegExp(`^${title},`) });
const isChecked = (element: HTMLElement) => element.getAttribute('aria-checked') === 'true';
const isCardOff = (title: string) => card(title).getAttribute('aria-disabled') === 'true';
const listed = () => screen.findByText(/^Step 1 of/);

test('a reminder is offered only while every ticked visit is tomorrow', async () => {
  await phone.client({ name: 'Ada' }, on(1));
  await phone.client({ name: 'Ben' }, on(3));
  open();
  await listed();
  fireEvent.click(row('Ada'));
  press('Next · 1 ticked');
  fireEvent.click(card('Coming tomorrow'));
  press('Next');
  // This message can't be scheduled, so there is no "When" step.
  screen.getByText('Step 3 of 4 · How would you like to send?');
  screen.getByText('No email for this message.');
  expect([isCardOff('SMS'), isCardOff('Email'), isCardOff('Both')]).toEqual([false, true, true]);

  press('Back');
  press('Back');
  fireEvent.click(row('Ben'));
  press('Next · 2 ticked');
  expect(screen.queryByText('Coming tomorrow')).toBeNull();
  expect(isChecked(card('Booking confirmation'))).toBe(true);
  screen.getByText('Step 2 of 5 · What');
});

test('a search ticks whom it shows, and keeps the other ticks', async () => {
  await phone.client({ name: 'Ada Fern' }, on(0));
  await phone.client({ name: 'Bea Fern' }, on(1));
  await phone.client({ name: 'Cal Oak' }, on(1));
  open();
  await screen.findByText('Today · 1 visit');
  fireEvent.click(row('Cal Oak'));
  type('Search name, address, email or phone', 'fern');
  press('Select all (2)');
  press('Next · 3 ticked');
  press('Back');
  press('Clear all');
  type('Search name, address, email or phone', '');
  screen.getByText('Tomorrow · 2 visits');
  expect([row('Ada Fern'), row('Bea Fern'), row('Cal Oak')].map(isChecked)).toEqual([false, false, true]);
});

test('says that messages which wait leave out estimated times, but not if all times are agreed', async () => {
  const told = () => !!screen.queryByText(/^Messages that wait over an hour leave out estimated times/);
  await phone.client({ name: 'Ada', ...HOME }, on(5));
  await phone.client({ name: 'Ben', ...HOME }, { ...on(5), fixed_start_time: '09:30' });
  open();
  await findAndPress('Select day');
  press('Next · 2 ticked');
  press('Next');
  expect(told()).toBe(false);
  press('24 hours before');
  expect(told()).toBe(true);

  press('Back');
  press('Back');
  fireEvent.click(row('Ada'));
  press('Next · 1 ticked');
  press('Next');
  expect(told()).toBe(false);
});

test('texts from the phone go now, and are opened one by one', async () => {
  setCachedCountry('UK');
  await phone.client({ name: 'Ada', phone: '07700 900001' }, on(2));
  await phone.client({ name: 'Ben', phone: '07700 900002' }, on(2));
  open();
  await findAndPress('Select day');
  press('Next · 2 ticked');
  press('Next');
  press('24 hours before');
  press('Next');
  screen.getByText(/^Texts from your phone can't wait/);
  expect([isCardOff('SMS'), isCardOff('Email'), isCardOff('Both')]).toEqual([true, false, true]);
  press('Back');
  press('Send now');
  press('Next');
  fireEvent.click(card('SMS'));
  screen.getByText('2 texts: open Messages one at a time, now.');
  setOnline(false);
  press('Send');

  await findAndPress('Open text 1 of 2: Ada');
  await findAndPress('Open text 2 of 2: Ben');
  await screen.findByText('2 text messages opened');
  expect(phone.opened.map((link) => link.slice(0, 15))).toEqual(['sms:07700900001', 'sms:07700900002']);
});

test('what an earlier opening began ends without touching the next one', async () => {
  const ada = await phone.client({ name: 'Ada' }, on(2));
  const ben = await phone.client({ name: 'Ben' }, on(2));
  await fetchServerSmsStatus(true);
  const change = open();
  await findAndPress('Select day');
  press('Next · 2 ticked');
  press('Next');
  press('Next');
  fireEvent.click(card('SMS'));
  const text = backend.faults.next({ path: '/functions/v1/sms-send', body: '"action":"send"' }, 'stall');
  press('Send');
  press('Sending…');

  change({ visible: false });
  change({ isReschedule: true, targetJobId: ben.jobIds[0] });
  await listed();
  text.release();

  const texts = () => phone.query('select client_id from sms_messages order by created_at');
  await waitFor(async () => expect(await texts()).toEqual([{ client_id: ada.id }, { client_id: ben.id }]));
  press('Next · 1 ticked');
  expect(isChecked(card('Rescheduled visit'))).toBe(true);
});

test('without a network nothing is sent, and it can be tried again', async () => {
  const ada = await phone.client({ name: 'Ada' }, on(2));
  await fetchServerSmsStatus(true);
  open();
  await findAndPress('Select day');
  for (const name of ['Next · 1 ticked', 'Next', 'Next']) press(name);
  fireEvent.click(card('Both'));
  setOnline(false);
  press('Send');
  await screen.findByText('Sending needs internet. Connect and try again.');
  setOnline(true);
  await findAndPress('Send');
  await screen.findByText('1 text sent.');
  expect(await phone.query('select from sms_messages where client_id = $1', ada.id)).toHaveLength(1);
});

test('a caller that is drawn again, with a new list of the same visits, loads nothing', async () => {
  const { jobIds } = await phone.client({ name: 'Ada' }, on(40), on(2));
  const change = open({ isReschedule: true, targetJobId: jobIds[0] });
  await listed();
  change();
  press('Next · 1 ticked');
  change();
  const previews = () => backend.faults.requests({ path: '/functions/v1/batch-notify' });
  await waitFor(() => expect(previews()).toHaveLength(1));
  // Each load asks for this once, and the preview doesn't.
  expect(backend.faults.requests({ path: '/rest/v1/rpc/unsubscribed_clients' })).toHaveLength(1);
});

test('more texts than there are credits for are not sent', async () => {
  await phone.client({ name: 'Ada' }, on(2));
  await phone.client({ name: 'Ben' }, on(2));
  const body = { ok: true, step: 'approved', country: 'AU', usage: { left: 1 } };
  backend.faults.next({ path: '/functions/v1/sms-sender-setup' }, { status: 200, body }, { times: Infinity });
  await fetchServerSmsStatus(true);
  open();
  await findAndPress('Select day');
  for (const name of ['Next · 2 ticked', 'Next', 'Next']) press(name);
  fireEvent.click(card('SMS'));
  screen.getByText(/^Not enough texts left this month/);
  expect(isOff('Send')).toBe(true);
  press('Back');
  fireEvent.click(card('Email'));
  expect(isOff('Send')).toBe(false);
});

test('a list that can’t be read whole is not shown, and can be read again', async () => {
  await phone.client({ name: 'Ada' }, on(2));
  const broken = backend.faults.next({ path: '/rest/v1/jobs' }, { status: 500 }, { times: Infinity });
  open();
  await screen.findByText('Could not load clients.');
  broken.release();
  press('Retry');
  await listed();
  row('Ada');
});

test('crew read and send nothing', () => {
  setCachedRole('operator');
  const before = backend.faults.requests({ path: /./ }).length;
  open();
  screen.getByText(/^Group email is for the owner or office/);
  expect(backend.faults.requests({ path: /./ })).toHaveLength(before);
});
