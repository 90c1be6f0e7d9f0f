import { drivingPhone } from '../../../tests/support/drivingPhone';
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { findAndPress } from '../../../tests/support/taps';
import { __registerToastHost } from '@/core/dialogs';
import { setCachedBusinessId, setCachedCountry, setCachedRole } from '@/core/identity';
import { links } from '@/platform/links';
import { changeAutoTimerStatus } from '@/timer/autoTimerStatus';
import { ENABLED_KEY } from '@/timer/eventQueue';
import { storage } from '@/platform/storage';
import { enableMileage } from '@/utils/mileage/enableMileage';
import { MileageRecorderSection } from './MileageRecorderSection';

vi.mock('@/utils/mileage/enableMileage', () => ({ enableMileage: vi.fn(), resumeMileageEnable: vi.fn() }));

const phone = drivingPhone();
afterEach(cleanup);

const NAME = 'Record drives between jobs';
const isOn = () => screen.getByRole('switch', { name: NAME }).getAttribute('aria-checked') === 'true';
const line = (text: string | RegExp) => screen.findByText(text);

test('says when the last drive was recorded, and what is missing once the job timer is off', async () => {
  await storage.set(ENABLED_KEY, '1');
  await phone.book({ job: 1000 });
  await phone.driveTo(1000);
  await phone.wait(10);
  render(<MileageRecorderSection />);
  await line(/^Recording · last drive today \d+:\d\d\s[ap]m$/);

  await storage.set(ENABLED_KEY, '0');
  changeAutoTimerStatus({ state: 'off' });
  await line(/^Recording from your Start location only\./);
  expect(isOn()).toBe(true);
});

test('is switched off and on', async () => {
  const toasts: string[] = [];
  __registerToastHost(({ message }) => toasts.push(message));
  render(<MileageRecorderSection />);
  fireEvent.click(await screen.findByRole('switch'));
  await line(/^Off: trips use road distances/);
  expect(isOn()).toBe(false);
  expect(phone.running()).toBe('');

  vi.mocked(enableMileage).mockResolvedValueOnce({ kind: 'declined' }).mockResolvedValue({ kind: 'failed' });
  fireEvent.click(screen.getByRole('switch'));
  await waitFor(() => expect(screen.getByRole('switch').getAttribute('aria-busy')).toBe('false'));
  expect(toasts).toEqual([]);
  fireEvent.click(screen.getByRole('switch'));
  await vi.waitFor(() => expect(toasts).toEqual([expect.stringMatching(/^Could not save/)]));
});

test('a phone that may not be located all the time leads to its settings', async () => {
  phone.allow({ isForegroundOnly: true });
  const opened = vi.spyOn(links, 'openSettings').mockResolvedValue();
  render(<MileageRecorderSection />);
  await line("Not recording: location needs 'Allow all the time'.");
  await findAndPress('Open Settings');
  expect(opened).toHaveBeenCalledOnce();
});

test.each([
  ['a business in Britain', () => setCachedCountry('GB')],
  [
    'an office member',
    () => {
      setCachedRole('office');
      setCachedBusinessId('dee');
    },
  ],
])('%s has no recorder', async (_who, become) => {
  become();
  render(<MileageRecorderSection />);
  await new Promise((done) => setTimeout(done, 100));
  expect(screen.queryByText(NAME)).toBeNull();
});
