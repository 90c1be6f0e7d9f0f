import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { composerPhone, inDays } from '../../../tests/support/composer.ts';
import { field, type } from '../../../tests/support/fields.ts';
import { findAndPress, isOff, press } from '../../../tests/support/taps.ts';
import { __registerDialogHost } from '@/core/dialogs';
import { setCachedRole } from '@/core/identity';
import { readLastTextTemplate } from '../notify/quickText';
import { MessageComposer } from './MessageComposer';

const backend = freshBackend();
const phone = composerPhone(backend);
afterEach(cleanup);

type Props = Partial<ComponentProps<typeof MessageComposer>>;

/** Returns a function to change the props. */
function open(props: Props) {
  const draw = (changed?: Props) => <MessageComposer visible onClose={() => {}} {...props} {...changed} />;
  const { rerender } = render(draw());
  return (changed?: Props) => rerender(draw(changed));
}

const loaded = () => waitFor(() => expect(screen.queryByRole('progressbar')).toBeNull());

test('a missing phone is added on the way, and the message typed before is still there', async () => {
  const client = await phone.client({ name: 'Ada', phone: null });
  open({ clientId: client.id, initialChannel: 'text' });
  await findAndPress('Next');
  type('Write your message', 'Gate is locked');
  press('Who');
  press('Add phone for Ada');
  await findAndPress('Save');
  await screen.findByText('Could not save this contact detail. Check it and retry.');
  type('phone', '0412 000 999');
  press('Save');

  await screen.findByText('1 can receive this');
  press('What');
  expect(field('Write your message').value).toBe('Gate is locked');
  press('Next');
  press('Open text for Ada');
  await screen.findByText('1 text messages opened');
  expect(phone.opened).toEqual(['sms:0412000999?body=Gate is locked']);
});

test('the arrival text moves the steps on when it comes, to the quick text that was sent last', async () => {
  const client = await phone.client({ name: 'Ada' });
  const change = open({ clientId: client.id, knownContact: client, initialChannel: 'text' });
  expect(isOff('Send')).toBe(true);
  change({ onWayText: 'There at 9' });
  await findAndPress('Open Messages');
  screen.getByText('There at 9');
  press('Open a blank text instead');
  await screen.findByText('Result');
  expect([phone.opened, await readLastTextTemplate()]).toEqual([[`sms:${client.phone}?body=`], 'blank']);

  change({ visible: false });
  change({ onWayText: 'There at 10' });
  await screen.findByText('Opens Messages with nothing typed. You write it there.');
  expect(isOff('Open text for Ada')).toBe(false);
});

test.each([
  ['typed', () => type('Write your message', 'My own words'), 'My own words'],
  ['chosen', () => press('Running late'), 'I am running late. I will be there as soon as I can.'],
])('the arrival text leaves alone what the user has %s', async (_how, write, written) => {
  const client = await phone.client({});
  const change = open({ clientId: client.id, knownContact: client, initialChannel: 'text' });
  press('Next');
  write();
  change({ onWayText: 'There at 9' });
  await loaded();
  expect(field('Write your message').value).toBe(written);
});

test('offline the known contact can be texted; a group waits for a retry', async () => {
  const client = await phone.client({ name: 'Ada' });
  const offline = backend.faults.next({ path: /^\/(rest|functions)/ }, { status: 500 }, { times: Infinity });
  const change = open({
    clientId: client.id,
    knownContact: client,
    initialChannel: 'text',
    onWayText: 'Coming',
  });
  await screen.findByText('Could not load clients.');
  await findAndPress('Open text for Ada');
  await screen.findByText('Result');

  change({ clientId: null, knownContact: undefined, defaultAudience: 'all' });
  await screen.findByText('Could not load clients.');
  expect(screen.queryByText('Next')).toBeNull();
  offline.release();
  press('Retry');
  await screen.findByText('All clients (1)');
});

test('a send that ends after its opening was closed leaves the next opening alone', async () => {
  const client = await phone.client({}, { scheduled_date: inDays(3) });
  __registerDialogHost(async () => true);
  const change = open({ clientId: client.id, initialChannel: 'text' });
  await findAndPress('Next');
  press('Booking confirmation');
  press('Next');
  await findAndPress('Pick a day and time');
  type('Time to send', '25');
  expect(isOff('Schedule 1 text')).toBe(true);
  type('Time to send', '2:30pm');
  fireEvent.blur(field('Time to send'));
  expect(field('Time to send').value).toBe('14:30');
  screen.getByText(/^Goes .*, 2:30 pm\.$/);

  const SEND = { path: '/functions/v1/sms-send', body: '"action":"send"' };
  const stalled = backend.faults.next(SEND, 'stall');
  press('Schedule 1 text');
  change({ visible: false });
  change();
  await screen.findByText('This client (1)');
  const statusReads = () => backend.faults.requests({ path: '/functions/v1/sms-sender-setup' }).length;
  const before = statusReads();
  stalled.release();
  await waitFor(() => expect(statusReads()).toBeGreaterThan(before)); // the send reads the credits last
  expect(await phone.query('select 1 from sms_messages where client_id = $1', client.id)).toHaveLength(1);
  expect(screen.queryByText('Result')).toBeNull();
});

test('"Select all" picks the clients that the search shows', async () => {
  for (const name of ['Ada Fern', 'Bea Fern', 'Cal Oak']) await phone.client({ name });
  open({});
  await findAndPress('Pick by hand');
  type('Search clients', 'fern');
  press('Select all');
  fireEvent.click(screen.getByRole('checkbox', { name: 'Bea Fern' }));
  expect(screen.getByText(/^Pick by hand/).textContent).toBe('Pick by hand (1)');
});

test('crew can only text, and only one client', async () => {
  setCachedRole('operator');
  const client = await phone.client({ name: 'Ada', phone: null });
  const change = open({ clientId: client.id, knownContact: client, initialChannel: 'email' });
  screen.getByText(/^Ada cannot be reached here/);
  expect(screen.queryByText('Email')).toBeNull();
  change({ clientId: null });
  screen.getByText(/^Group email is for the owner or office/);
  expect(screen.queryByText('Next')).toBeNull();
});
