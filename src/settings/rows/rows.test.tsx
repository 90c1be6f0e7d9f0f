import { act, cleanup, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { aBankConnection } from '../../../tests/support/banks';
import { showAsHome } from '../../../tests/support/homeRoute';
import { findAndPress, isOff, press } from '../../../tests/support/taps';
import { getDefaultMapApp } from '@/app/ui/mapLauncher';
import { listBankConnections } from '@/bankfeed/connections/connectionsData';
import { getRegion } from '@/core/backend/state';
import { setCachedCountry, setCachedRole, setCachedUserId } from '@/core/identity';
import type { TeamMember } from '@/core/teamDirectory';
import { formOf } from '../screen/load';
import { BankFeedsRow } from './BankFeedsRow';
import { DefaultCrewRow } from './DefaultCrewRow';
import { NavAppRow } from './NavAppRow';

vi.mock('@/core/backend/state', { spy: true });
vi.mock('@/bankfeed/connections/connectionsData', { spy: true });

beforeEach(() => {
  setCachedUserId('olive');
  setCachedRole('admin');
});
afterEach(cleanup);

const member = (user_id: string, display_name: string) => ({ user_id, display_name }) as TeamMember;
const team = [member('a', 'Ann'), member('b', 'Ben')];

function CrewRow({ start }: { start: string | null }) {
  const [profile, setProfile] = useState({ ...formOf({}), default_helper_id: start });
  return <DefaultCrewRow {...{ profile, setProfile }} candidates={team} />;
}

test.each([
  [null, ['None', 'Ann', 'Ben', 'None']],
  ['gone', ['(Inactive)', 'None', 'Ann']],
])('taps on the default crew member %s show %j', (start, shown) => {
  render(<CrewRow start={start} />);
  for (const name of shown) press(`Default Crew Member. ${name}`);
});

test('taps pass the maps apps, and end where the phone asks each time', async () => {
  render(<NavAppRow />);
  await screen.findByRole('button');
  const kept: unknown[] = [];
  for (const name of ['Always Ask', 'Google Maps', 'Waze', 'Apple Maps', 'Always Ask']) {
    kept.push(await getDefaultMapApp());
    press(`Default Navigation App. ${name}`);
  }
  expect(kept).toEqual([null, 'google', 'waze', 'apple', null]);
});

const inRegion = (region: 'AU' | 'US' | 'UK', country: string | null) => {
  vi.mocked(getRegion).mockReturnValue(region);
  setCachedCountry(country);
};

test.each([
  ['AU', 'NZ', 'For US businesses only'],
  ['UK', 'AU', 'Coming to Australia'],
  ['AU', null, 'Coming to Australia'],
  ['UK', 'GB', 'Not available in the UK'],
] as const)('a business in region %s and country %s reads "%s"', (region, country, why) => {
  inRegion(region, country);
  render(<BankFeedsRow />);
  expect(isOff(`Bank Feeds. ${why}`)).toBe(true);
});

test('counts the linked accounts at each return, calls none missing that it could not read, and leads to them', async () => {
  inRegion('AU', 'AU');
  const connections = vi.mocked(listBankConnections);
  connections.mockResolvedValue(null);
  const navigation = showAsHome(() => <BankFeedsRow />);
  async function comeBack(): Promise<void> {
    const reads = connections.mock.calls.length;
    act(() => navigation.navigate('JobHistory'));
    act(() => navigation.goBack());
    await expect.poll(() => connections.mock.calls.length).toBe(reads + 1);
  }
  await comeBack();
  await screen.findByRole('button', { name: 'Bank Feeds' });
  connections.mockResolvedValue([aBankConnection(), aBankConnection({ status: 'inactive' })]);
  await comeBack();
  await findAndPress('Bank Feeds. Linked bank accounts (1)');
  connections.mockResolvedValue(null);
  await comeBack();
  await screen.findByRole('button', { name: /\(1\)$/ });
});
