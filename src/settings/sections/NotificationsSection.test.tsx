import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { field, type } from '../../../tests/support/fields';
import { findAndPress } from '../../../tests/support/taps';
import { getPushPermissionStatus } from '@/messaging/push/registration';
import { links } from '@/platform/links';
import { formOf } from '../screen/load';
import { settingsStore } from '../screen/store';
import { useSettingsStore } from '../screen/useSettingsStore';
import type { ProfileForm } from '../types';
import { NotificationsSection } from './NotificationsSection';

vi.mock('@/messaging/push/registration', { spy: true });

afterEach(cleanup);

type Part = 'push' | 'reminders';

function Section({ part }: { part: Part }) {
  const { store, settings } = useSettingsStore();
  return <NotificationsSection part={part} profile={settings.profile} setProfile={store.editProfile} />;
}

function show(part: Part, start: Partial<ProfileForm> = {}) {
  settingsStore().editProfile({ ...formOf({}), ...start });
  render(<Section part={part} />);
}
const edited = () => settingsStore().get().profile;

const switches = () =>
  screen
    .getAllByRole('switch')
    .map((one) => `${one.getAttribute('aria-checked')} ${one.getAttribute('aria-disabled') ? 'off' : ''}`);

test('without the first switch, the others keep what they were set to', () => {
  show('push', { notify_updates: false });
  expect(switches()).toEqual(['true ', 'false ', 'true ', 'true ']);
  fireEvent.click(screen.getByRole('switch', { name: 'Push notifications' }));
  expect(switches()).toEqual(['false ', 'false off', 'true off', 'true off']);
});

test('a phone that allows no notices leads to its settings, and is asked again afterwards', async () => {
  vi.mocked(getPushPermissionStatus).mockResolvedValueOnce(false);
  const opened = vi.spyOn(links, 'openSettings').mockResolvedValue();
  show('push');
  await findAndPress(/^Notifications are off for Tavrel/);
  expect(opened).toHaveBeenCalledOnce();
  expect(switches()).toEqual(Array(4).fill('true off'));
  fireEvent(document, new Event('visibilitychange'));
  await vi.waitFor(() => expect(switches()).toEqual(Array(4).fill('true ')));
});

test('typed days stand as they are until the field is left', () => {
  show('reminders', { reminder_cadence: 'advanced' });
  const days = 'Reminder days';
  type(days, '10 3 ');
  expect([field(days).value, edited().reminder_schedule_days]).toEqual(['10 3 ', [3, 10]]);
  fireEvent.blur(field(days));
  expect(field(days).value).toBe('3, 10');
  type(days, '');
  fireEvent.blur(field(days));
  expect([field(days).value, edited().reminder_schedule_days]).toEqual(['3, 10', [3, 10]]);

  const notify = 'Notify me when unpaid for';
  type(notify, '0');
  expect(edited().reminder_operator_notify_day).toBe(14);
  fireEvent.blur(field(notify));
  expect([field(notify).value, edited().reminder_operator_notify_day]).toEqual(['1', 1]);
});

test('reminders that are off keep their timing', () => {
  show('reminders', { reminder_cadence: 'gentle' });
  fireEvent.click(screen.getByRole('radio', { name: /^Off/ }));
  expect(edited()).toMatchObject({ reminder_enabled: false, reminder_cadence: 'gentle' });
  expect(screen.queryByRole('textbox')).toBeNull();
  screen.getByText(/^Reminders are off\./);
});
