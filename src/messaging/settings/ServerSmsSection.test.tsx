import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import '../../../tests/support/screens.ts';
import { findAndPress, isOff, press } from '../../../tests/support/taps.ts';
import { setCachedCountry, setCachedRole } from '@/core/identity';
import { links } from '@/platform/links';
import { fetchServerSmsStatus, publishSmsStatus } from '../serverSms';
import { ServerSmsSection } from './ServerSmsSection';

const app = vi.hoisted(() => ({ listeners: new Set<(state: string) => void>() }));
vi.mock('@/platform/appState', () => ({
  getAppState: () => 'active',
  onAppStateChange(listener: (state: string) => void) {
    app.listeners.add(listener);
    return () => app.listeners.delete(listener);
  },
}));
const enter = (state: string) => act(() => app.listeners.forEach((listener) => listener(state)));

const backend = freshBackend();
const phone = freshPhone(backend);
const SETUP = { path: '/functions/v1/sms-sender-setup' };
const answers = (body: object) => ({ status: 200, body });

beforeEach(async () => {
  setCachedRole('admin');
  setCachedCountry('AU');
  publishSmsStatus(people.owner.id, 'error'); // the phone knows no status yet
  await setBusiness(backend, { country: 'AU', business_name: 'Field Mowing' });
  await backend.regions.AU.db.query('truncate sms_senders, sms_credits, sms_interest');
});
afterEach(cleanup);

async function open(): Promise<void> {
  await fetchServerSmsStatus(true);
  render(<ServerSmsSection enabled />);
}
const reminders = () => screen.getByRole('switch', { name: 'Text a reminder the evening before' });
const isReminding = () => reminders().getAttribute('aria-checked') === 'true';
async function turnReminders(): Promise<void> {
  await waitFor(() => expect(reminders().getAttribute('aria-disabled')).toBeNull());
  fireEvent.click(reminders());
}

test('the owner names the business, turns texts on, and has reminders sent', async () => {
  await setBusiness(backend, { business_name: '' });
  await open();
  screen.getByText(/^Add your business name/);
  expect(isOff('Turn on texts')).toBe(true);

  await setBusiness(backend, { business_name: 'Field Mowing' });
  enter('active');
  await waitFor(() => expect(isOff('Turn on texts')).toBe(false));
  backend.faults.next(SETUP, answers({ error: 'daily_cap' }));
  press('Turn on texts');
  await screen.findByText('A number can only be requested once a day. Try again tomorrow.');
  press('Turn on texts');
  await screen.findByText('0 of 250 SMS credits used this month');
  expect(screen.queryByText(/^A number can only/)).toBeNull();

  backend.faults.next(SETUP, 'cut');
  await turnReminders();
  await screen.findByText('Could not finish: no connection, try again');
  expect(isReminding()).toBe(false);
  await turnReminders();
  await waitFor(() => expect(isReminding()).toBe(true));
});

test('the office sees how texting stands, and leaves it to the owner', async () => {
  await phone.signIn('office');
  setCachedRole('office');
  await open();
  screen.getByText('Only the business owner can set this up.');
  expect(screen.queryByRole('button')).toBeNull();

  const sender = { phone_number: '+61491570110', reminders_enabled: true };
  const pack_offer = { credits: 250, amount_cents: 2000, currency: 'aud' };
  backend.faults.next(SETUP, answers({ ok: true, step: 'approved', sender, pack_offer }));
  enter('active');
  await screen.findByText("You're out of texts this month");
  expect(reminders().getAttribute('aria-disabled')).toBe('true');
  expect(screen.queryByRole('button')).toBeNull();
});

test('few credits lead the owner to more, and those bought show on coming back', async () => {
  const status = {
    ok: true,
    step: 'approved',
    sender: { phone_number: '+61491570110' },
    usage: { used: 240, limit: 250, left: 10 },
    pack_offer: { credits: 250, amount_cents: 2000, currency: 'aud' },
  };
  backend.faults.next(SETUP, answers(status));
  const openLink = vi.spyOn(links, 'open').mockRejectedValueOnce(new Error('No browser'));
  await open();
  screen.getByText('Running low on texts this month.');
  const meter = screen.getByRole('progressbar', { name: '240 of 250 SMS credits used this month' });
  expect([meter.getAttribute('aria-valuenow'), meter.getAttribute('aria-valuemax')]).toEqual(['240', '250']);

  await findAndPress('Manage extra SMS credits');
  await screen.findByText(/^We could not open the plan page/);
  openLink.mockResolvedValue();
  press('Manage extra SMS credits');
  await waitFor(() => expect(openLink).toHaveBeenCalledTimes(2));
  expect(screen.queryByText(/^We could not open/)).toBeNull();

  const usage = { ...status.usage, left: 260 };
  backend.faults.next(SETUP, answers({ ...status, usage, packs: { left: 250, last_day: '2025-04-10' } }));
  enter('active');
  await screen.findByText('250 extra texts left, valid until 10 Apr.');
  expect(screen.queryByText('Running low on texts this month.')).toBeNull();
});

test('where texting is not open yet, the owner asks once to be told of it', async () => {
  backend.faults.next(SETUP, { status: 404 });
  await open();
  await waitFor(() => expect(isOff("Tell me when it's ready")).toBe(false));
  backend.faults.next({ method: 'POST', path: /sms_interest/ }, 'cut');
  press("Tell me when it's ready");
  await screen.findByText("Couldn't save that. Check your connection and try again.");
  press("Tell me when it's ready");
  await screen.findByText("Thanks. We'll let you know when texts are ready.");

  cleanup();
  render(<ServerSmsSection enabled />);
  await screen.findByText("Thanks. We'll let you know when texts are ready.");
});

test('a status that could not be read can be asked for again; a country without texts shows nothing', async () => {
  backend.faults.next(SETUP, { status: 500 });
  await open();
  await screen.findByText("Couldn't check texting right now.");
  press(/Retry$/);
  await screen.findByText('Texts to your clients');

  publishSmsStatus(people.owner.id, 'not_here');
  await waitFor(() => expect(document.body.textContent).toBe(''));
});
