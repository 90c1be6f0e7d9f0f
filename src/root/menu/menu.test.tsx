import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, expect, test, vi } from 'vitest';
import { phoneFrame } from '../../../tests/support/phoneFrame.ts';
import * as journal from '@/booking/notes/journal';
import {
  clearAllAuthCaches,
  setCachedCountry,
  setCachedHasOperators,
  setCachedMemberPermissions,
  setCachedRole,
} from '@/core/identity';
import { network } from '@/platform/network';
import { MenuProvider, useMenu } from '@/app/menu/menu';
import { MenuModal } from './MenuModal';

afterEach(() => {
  cleanup();
  clearAllAuthCaches();
  vi.restoreAllMocks();
});

const Opener = () => <button onClick={useMenu().showMenu}>Open</button>;
const appOf = (member: string) => (
  <SafeAreaProvider initialMetrics={phoneFrame}>
    <MenuProvider>
      <Opener />
      <MenuModal key={member} />
    </MenuProvider>
  </SafeAreaProvider>
);

async function open() {
  const view = render(appOf('Ada'));
  await act(async () => fireEvent.click(screen.getByText('Open')));
  return view;
}

/** The menu's entries: all its buttons but the first, which closes it. Icons are letters of their own font. */
const entries = () =>
  within(screen.getByRole('dialog'))
    .getAllByRole('button')
    .slice(1)
    .map((entry) => entry.textContent.replace(/\p{Co}/gu, ''))
    .join(', ');

test.each([
  [
    'an owner with crew',
    { role: 'admin', country: 'au', hasCrew: true },
    'Home, Calendar, Clients, MileageOff, Invoices, Quotes, Expenses, Tax, Timesheets, Team, Settings, Help',
  ],
  [
    'an owner who works alone, where no tax office asks for drives',
    { role: 'admin', country: 'GB', hasCrew: false },
    'Home, Calendar, Clients, Invoices, Quotes, Expenses, Tax, Settings, Help',
  ],
  [
    'a member of the office who may not see the finances',
    { role: 'office', country: 'US', hasCrew: true },
    'Home, Calendar, Clients, Mileage, Invoices, Quotes, Expenses, Timesheets, Settings, Help',
  ],
  ['a crew member', { role: 'operator', country: 'AU', hasCrew: true }, 'My Run, My hours, Settings, Help'],
])('the menu of %s', async (_case, { role, country, hasCrew }, expected) => {
  setCachedRole(role);
  setCachedCountry(country);
  setCachedHasOperators(hasCrew);
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: false });
  await open();
  await expect.poll(entries).toBe(expected);
});

const note = (status: 'note' | 'converted') => ({
  id: status,
  name: 'Zed',
  address: '',
  details: '',
  status,
  created_at: '2025-04-10T07:30:00Z',
});
test.each([
  ['online, none left', true, [note('converted')], undefined],
  ['online, with some to book', true, [note('note'), note('note'), note('converted')], 'Offline notes2'],
  ['without a network', false, [], 'Offline notes'],
])('offline notes: %s', async (_case, isConnected, notes, expected) => {
  vi.spyOn(journal, 'getNotes').mockResolvedValue(notes);
  vi.spyOn(network, 'subscribe').mockImplementation((listener) => {
    listener({ isConnected, isInternetReachable: isConnected, type: 'wifi' });
    return () => {};
  });
  await open();
  expect(/Offline notes\d*/.exec(entries())?.[0]).toBe(expected);
});

test('an open menu goes with the member who opened it', async () => {
  const view = await open();
  await act(async () => view.rerender(appOf('Bo')));
  expect(screen.queryByRole('dialog')).toBeNull();
});
