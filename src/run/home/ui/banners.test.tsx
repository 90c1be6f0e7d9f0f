import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useEffect } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { type AlertKey, AlertsProvider, useAlerts } from '@/app/attention/alertStore';
import { setCachedMemberPermissions, setCachedRole, setCachedTzid } from '@/core/identity';
import { storage } from '@/platform/storage';
import { setClock } from '../../../../tests/support/clock.ts';
import { AlertsFlash } from './AlertsFlash';
import { TimezoneBanner } from './TimezoneBanner';

const focus = vi.hoisted(() => ({ isFocused: true }));
vi.mock('@react-navigation/native', async (original) => ({
  ...(await original<object>()),
  useIsFocused: () => focus.isFocused,
}));

afterEach(() => {
  cleanup();
  vi.useRealTimers();
  setCachedRole(null);
});

function Alerts({ keys }: { keys: AlertKey[] }) {
  const { setAlerts } = useAlerts();
  useEffect(() => {
    setAlerts(keys.map((key) => ({ key, title: key, target: { screen: 'Quotes' }, dismissable: false })));
  }, [keys, setAlerts]);
  return <AlertsFlash />;
}
const flash = (...keys: AlertKey[]) => (
  <AlertsProvider>
    <Alerts keys={keys} />
  </AlertsProvider>
);

test('the flash waits until the home screen is in front, and goes four seconds later', () => {
  vi.useFakeTimers();
  focus.isFocused = false;
  const { rerender } = render(flash('owed', 'quotes'));
  act(() => void vi.advanceTimersByTime(10_000));
  focus.isFocused = true;
  rerender(flash('owed', 'quotes'));
  act(() => void vi.advanceTimersByTime(3999));
  screen.getByText('owed · quotes');
  act(() => void vi.advanceTimersByTime(1));
  expect(screen.queryByText('View')).toBeNull();
});

test('a tap opens the alerts, which stay when the flash has gone', () => {
  render(flash('quotes'));
  fireEvent.click(screen.getByText('View'));
  expect(screen.queryByText('View')).toBeNull();
  screen.getByRole('button', { name: 'quotes' });
});

test('the flash tells nothing of money to who may not see it', () => {
  setCachedRole('office');
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: false });
  const { container, rerender } = render(flash('owed', 'payments_setup', 'quotes'));
  screen.getByText('quotes');
  rerender(flash('owed', 'payments_setup'));
  expect(container.textContent).toBe('');
});

/** What the banner says once the phone's storage has answered. */
async function bannerIn(businessZone: string) {
  cleanup();
  setCachedTzid(businessZone);
  const { container } = render(<TimezoneBanner />);
  await act(() => storage.keys());
  return container.textContent;
}

test('the zone banner, once closed, returns only for another pair of zones', async () => {
  setClock('2025-04-07T09:00[Australia/Perth]');
  expect(await bannerIn('Australia/Perth')).toBe('');
  expect(await bannerIn('Etc/UTC')).toBe('');
  expect(await bannerIn('Australia/Broken_Hill')).toContain('Showing your Broken Hill schedule');
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(screen.queryByText(/Showing/)).toBeNull();
  expect(await bannerIn('Australia/Broken_Hill')).toBe('');
  expect(await bannerIn('Australia/Sydney')).toContain('Sydney');
});
