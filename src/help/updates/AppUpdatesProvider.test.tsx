import 'fake-indexeddb/auto';
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import '../../../tests/support/screens.ts';
import { findAndPress, press } from '../../../tests/support/taps.ts';
import { openWhatsNewFromNotification } from '@/app/navigation/ref';
import { initRegionalClient } from '@/core/backend/client';
import { __registerToastHost } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';
import { storage } from '@/platform/storage';
import { useAppUpdates } from '@/app/help/appUpdates';
import { AppUpdatesModal } from './AppUpdatesModal';
import { AppUpdatesProvider } from './AppUpdatesProvider';

const KEY = 'tavrel_updates_last_seen';

const backend = freshBackend();
const openLink = vi.spyOn(links, 'open');

/** A note that was published on this day of January. */
const note = (day: number, fields: { cta_label?: string; cta_url?: string; is_active?: boolean } = {}) => ({
  title: `Note ${day}`,
  body: 'It is new.',
  published_at: `2025-01-${String(day).padStart(2, '0')}T08:00:00+00:00`,
  is_active: true,
  ...fields,
});

beforeAll(initRegionalClient);
beforeEach(async () => {
  await storage.remove(KEY);
  await backend.regions.AU.db.query('delete from app_updates');
  openLink.mockClear();
});
afterEach(cleanup);

function Bell() {
  const { updates, unreadCount, open } = useAppUpdates();
  return <button onClick={open}>{`${unreadCount} of ${updates.length}`}</button>;
}

const start = () =>
  render(
    <AppUpdatesProvider>
      <Bell />
      <AppUpdatesModal />
    </AppUpdatesProvider>,
  );

// Must run first, as the app starts only once.
test('a tap on a notice that has started the app opens the notes', async () => {
  openWhatsNewFromNotification();
  start();
  await screen.findByRole('button', { name: 'Got it' });
});

test('to who is new, no note is news; later ones are until the sheet is closed', async () => {
  await backend.insert('app_updates', [note(1), note(2), note(3, { is_active: false })]);
  start();
  await screen.findByText('0 of 2');
  await waitFor(async () => expect(await storage.get(KEY)).toBe(note(2).published_at));
  cleanup();

  await backend.insert('app_updates', [note(4), note(5)]);
  start();
  await findAndPress('2 of 4');
  await screen.findByText(/sun 5 jan/i);
  screen.getByText('2 of 4');
  press('Got it');
  await screen.findByText('0 of 4');
  expect(await storage.get(KEY)).toBe(note(5).published_at);
});

test('a tap on the notice of a note leads to it, however long the app has been running', async () => {
  await backend.insert('app_updates', [note(1)]);
  start();
  await screen.findByText('0 of 1');
  await backend.insert('app_updates', [note(2)]);
  openWhatsNewFromNotification();
  await screen.findByText('Note 2');
  press('Got it');
  await screen.findByText('0 of 2');
});

test('the newest 20 notes are listed, the newest first', async () => {
  await backend.insert(
    'app_updates',
    Array.from({ length: 25 }, (_, i) => note(i + 1)),
  );
  start();
  await findAndPress('0 of 20');
  const titles = screen.getAllByRole('heading', { name: /^Note/ }).map((title) => title.textContent);
  expect([titles[0], titles.at(-1)]).toEqual(['Note 25', 'Note 6']);
});

test('without notes, what was seen last stays', async () => {
  await storage.set(KEY, note(2).published_at);
  start();
  await findAndPress('0 of 0');
  await screen.findByText(t('menu.whatsNewEmpty'));
  press('Got it');
  await waitFor(() => expect(screen.queryByText(t('menu.whatsNewEmpty'))).toBeNull());
  expect(await storage.get(KEY)).toBe(note(2).published_at);
});

test('a note’s button opens secure addresses alone', async () => {
  const told: string[] = [];
  __registerToastHost(({ message }) => told.push(message));
  await backend.insert('app_updates', [
    note(1, { cta_label: 'Guide', cta_url: 'HTTPS://tavrel.example/guide' }),
    note(2, { cta_label: 'Plain', cta_url: 'http://tavrel.example' }),
    note(3, { cta_label: 'Script', cta_url: 'javascript:alert(1)//https://' }),
    note(4, { cta_label: 'Without address' }),
    note(5, { cta_url: 'https://tavrel.example' }),
  ]);
  openLink.mockRejectedValue(new Error('no browser'));
  start();
  await findAndPress('0 of 5');
  expect(screen.queryByRole('button', { name: 'Without address' })).toBeNull();
  for (const name of ['Plain', 'Script', 'Guide']) fireEvent.click(screen.getByRole('button', { name }));
  await vi.waitFor(() => expect(told).toEqual([t('menu.whatsNewCtaFailed', { label: 'Guide' })]));
  expect(openLink.mock.calls).toEqual([['HTTPS://tavrel.example/guide']]);
});
