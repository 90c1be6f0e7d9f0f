import { movePhoneTo } from '../../../tests/support/browserPlace';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedRole, setCachedTzid, setCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import * as android from '@/platform/androidPermission';
import { links } from '@/platform/links';
import { storage } from '@/platform/storage';
import { autoTimerSignOut } from '@/timer/autoTimer';
import { changeAutoTimerStatus } from '@/timer/autoTimerStatus';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { setClock } from '../../../tests/support/clock';
import { people } from '../../../tests/support/people';
import { phoneFrame } from '../../../tests/support/phoneFrame';
import { aClient, aJob } from '../../../tests/support/records';
import { findAndPress } from '../../../tests/support/taps';
import { UpNextSection } from '../UpNextSection';
import { AutoTimerSection } from './AutoTimerSection';

const backend = freshBackend();
const { owner } = people;
const logged = vi.spyOn(logger, 'logEvent').mockReturnValue();

beforeAll(async () => {
  const client = aClient({ lat: -33, lng: 151 });
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [aJob({ client_id: client.id })]);
});
beforeEach(async () => {
  setCachedUserId(owner.id);
  setCachedBusinessId(owner.id);
  setCachedRole('admin');
  setCachedTzid('Australia/Sydney');
  setClock('2025-01-06T09:00[Australia/Sydney]');
  await autoTimerSignOut();
  localStorage.clear();
  await storage.remove(...(await storage.keys()));
  await signInApp(backend, 'owner');
  movePhoneTo(0, 0);
  return cleanup;
});

const show = () =>
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <AutoTimerSection />
      <UpNextSection />
    </SafeAreaProvider>,
  );
const timer = () => screen.getByRole('switch', { name: 'Automatic job timers' });
const isOn = (choice: HTMLElement) => choice.getAttribute('aria-checked') === 'true';
async function turn(): Promise<void> {
  await waitFor(() => expect(timer().getAttribute('aria-busy')).toBe('false'));
  fireEvent.click(timer());
}

test('the timer is explained, then turned on, and off again', async () => {
  show();
  await turn();
  await findAndPress('Not Now');
  expect(localStorage.getItem('phone.location')).toBeNull();
  await turn();
  await findAndPress('Turn On');
  await screen.findByText('Ready for 1 job today and tomorrow.');
  expect(isOn(timer())).toBe(true);
  screen.getByText(/^No arrival seen/);

  await turn();
  await screen.findByText(/^Records on-site time/);
  expect(isOn(timer())).toBe(false);
  await turn();
  await screen.findByText('Ready for 1 job today and tomorrow.');
});

test('a refusal leaves it off, and leads to the phone’s settings', async () => {
  localStorage.setItem('phone.location', JSON.stringify({ isForegroundOnly: true }));
  const opened = vi.spyOn(links, 'openSettings').mockResolvedValue();
  show();
  await turn();
  await findAndPress('Turn On');
  await screen.findByText(/^Needs background location/);
  expect(isOn(timer())).toBe(false);
  expect(logged).toHaveBeenCalledWith('autotimer_perm_denied', { result: 'foreground-only' });
  await findAndPress(/^Open phone settings/);
  expect(opened).toHaveBeenCalledOnce();
});

test('names the first six clients of the jobs that it can’t watch, and the phone’s own limit', async () => {
  localStorage.setItem('phone.location', JSON.stringify({ isAsked: true }));
  await storage.set('AUTOTIMER_ENABLED', '1');
  show();
  await screen.findByText(/^Ready for 1 job/);
  const missingNames = 'Ada Bea Cal Dot Eve Flo Gus'.split(' ');
  const beside = { nextToHomeNames: ['Ivy'] };
  act(() =>
    changeAutoTimerStatus({ missing: 7, missingNames, limited: 2, limitedNames: ['Hal'], ...beside }),
  );
  await screen.findByText('No location: Ada, Bea, Cal, Dot, Eve, Flo');
  screen.getByText(/^2 later jobs are outside the 100-job limit/);
  screen.getByText('Over the limit today: Hal');
  screen.getByText(/^Next to your home or depot, .*: Ivy$/);
});

test('a build that would lose its fences offers a newer one', async () => {
  await storage.set('AUTOTIMER_ENABLED', '1');
  const holds = vi.spyOn(android, 'holdsAndroidPermission').mockResolvedValue(false);
  const opened = vi.spyOn(links, 'open').mockRejectedValue(new Error('blocked'));
  show();
  await findAndPress('Download the latest Tavrel');
  expect(opened).toHaveBeenCalledWith(expect.stringContaining('/App_Download/Tavrel.apk?t='));
  expect([isOn(timer()), timer().getAttribute('aria-disabled')]).toEqual([false, 'true']);
  holds.mockRestore();
});

test('a choice that can’t be stored is taken back', async () => {
  show();
  const set = vi.spyOn(storage, 'set').mockRejectedValue(new Error('full'));
  for (const name of ['Clock me in automatically', 'Up next notifications']) {
    const choice = screen.getByRole('switch', { name });
    fireEvent.click(choice);
    expect(isOn(choice)).toBe(false);
    await waitFor(() => expect(isOn(choice)).toBe(true));
  }
  set.mockRestore();
  await findAndPress('Retry');
});

test('the office has neither', () => {
  setCachedRole('office');
  show();
  expect(screen.queryByRole('switch')).toBeNull();
});
