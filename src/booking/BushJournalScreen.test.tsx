import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { navigationRef } from '@/app/navigation/ref';
import type { Routes } from '@/app/navigation/routes';
import { __registerDialogHost } from '@/core/dialogs';
import { syncOfflineActions } from '@/core/offline/replay';
import { createJobOffline } from '@/core/offline/writers';
import { network } from '@/platform/network';
import { storage } from '@/platform/storage';
import { freshBackend } from '../../tests/support/backend.ts';
import { field, type } from '../../tests/support/fields.ts';
import { freshPhone } from '../../tests/support/freshPhone.ts';
import { people } from '../../tests/support/people.ts';
import { findAndPress } from '../../tests/support/taps.ts';
import { BushJournalScreen } from './BushJournalScreen';
import { getNotes, saveNote } from './notes/journal';

vi.mock('@/app/header/AppHeader', () => ({ AppHeader: () => null }));

const phone = freshPhone(freshBackend());
const Stack = createNativeStackNavigator<Routes>();
const Home = () => null;

const open = () =>
  render(
    <NavigationContainer
      ref={navigationRef}
      initialState={{ routes: [{ name: 'Home' }, { name: 'BushJournal' }] }}
    >
      <Stack.Navigator screenOptions={{ headerShown: false }}>
        <Stack.Screen name="Home" component={Home} />
        <Stack.Screen name="BushJournal" component={BushJournalScreen} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
const arrow = () => screen.queryByRole('button', { name: 'Turn into a job: Zed' });

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

test('a note needs a name, is saved once, and opens the booking on the home screen', async () => {
  open();
  type('Name / Phone', '  ');
  await findAndPress('Save');
  screen.getByText('Please enter a name.');

  type('Name / Phone', 'Zed');
  type('Address / Area', '12 Hill Rd');
  type('Job Details / Price', 'Hedge 90');
  expect(screen.queryByText('Please enter a name.')).toBeNull();
  for (const _ of [1, 2]) fireEvent.keyDown(field('Job Details / Price'), { key: 'Enter' });
  await screen.findByText('Hedge 90');
  expect(field('Name / Phone').value).toBe('');
  const notes = await getNotes();
  expect(notes).toHaveLength(1);

  await findAndPress('Turn into a job: Zed');
  const bushData = { id: notes[0]!.id, name: 'Zed', address: '12 Hill Rd', details: 'Hedge 90' };
  await waitFor(() =>
    expect(navigationRef.getRootState()?.routes).toMatchObject([{ name: 'Home', params: { bushData } }]),
  );
});

test('the text of a note that was not saved stays', async () => {
  open();
  vi.spyOn(storage, 'set').mockRejectedValue(new Error('The store is full'));
  type('Name / Phone', 'Zed');
  await findAndPress('Save');
  await screen.findByText(/Note wasn't saved/);
  expect(field('Name / Phone').value).toBe('Zed');
});

test('without a network nothing is booked, but a note can be deleted', async () => {
  await saveNote('Zed', '', '');
  const subscribe = vi.spyOn(network, 'subscribe');
  const offline = { isConnected: true, isInternetReachable: false, type: 'cellular' };
  open();
  vi.spyOn(network, 'read').mockResolvedValue(offline);
  await findAndPress('Turn into a job: Zed');
  await waitFor(() => expect(phone.toasts).toEqual([expect.stringMatching(/^Still Offline — /)]));

  act(() => subscribe.mock.lastCall![0](offline));
  screen.getByText(/You're offline/);
  expect(arrow()).toBeNull();

  const ask = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  __registerDialogHost(ask);
  await findAndPress('Delete note: Zed');
  await act(async () => {});
  expect(await getNotes()).toHaveLength(1);
  await findAndPress('Delete note: Zed');
  await screen.findByText('No notes yet.');
});

test('a note whose booking is queued cannot be booked again, and goes once that is sent', async () => {
  const note = await saveNote('Zed', '', '');
  const job = { user_id: people.owner.id, service_type: 'Hedging', scheduled_date: '2025-01-06' };
  await createJobOffline(job, note.id);
  open();
  await screen.findByText(/Booking queued/);
  expect(arrow()).toBeNull();

  await act(() => syncOfflineActions());
  await screen.findByText('No notes yet.');
});
