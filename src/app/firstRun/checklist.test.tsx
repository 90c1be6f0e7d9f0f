import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { setClock } from '../../../tests/support/clock.ts';
import {
  dismissSetupItem,
  isSetupItemDismissed,
  subscribeSetupDismissals,
  useSetupChecklist,
} from './checklist';
import { type BusinessProfile, setupItems } from './setupItems';

const profile = (fields: Partial<BusinessProfile>) =>
  ({
    id: 'olive',
    business_name: 'Field & Daughters',
    country: 'GB',
    stripe_requirements_due: [],
    stripe_pending_balance_cents: 0,
    ...fields,
  }) as BusinessProfile;

const done = { stripe_account_id: 'acct_1', stripe_onboarded: true };
const lookedAt = {
  stripe_account_id: 'acct_1',
  stripe_requirements_due: ['business_type', 'external_account'],
};
const manual = { ...done, stripe_payout_interval: 'manual' };

test.each([
  [
    'nothing yet',
    {},
    0,
    [
      ['connect_stripe', 'payments'],
      ['add_first_client', 'add_client'],
    ],
  ],
  [
    'bank details',
    { show_bank_on_invoices: true, bank_bsb: '064-000', bank_account: '4821' },
    3,
    [['connect_stripe', 'connect_stripe']],
  ],
  [
    'an account half opened',
    { stripe_account_id: 'acct_1', stripe_payout_interval: 'manual', stripe_pending_balance_cents: 250 },
    null,
    [['finish_stripe', 'stripe_embedded']],
  ],
  ['a card account of which only the form was seen', lookedAt, 3, [['connect_stripe', 'payments']]],
  ['payouts by hand, and nothing to pay out', manual, 3, []],
  [
    'money waiting in the US',
    { ...manual, stripe_pending_balance_cents: 250, stripe_platform: 'us' },
    3,
    [['enable_auto_payout', 'stripe_payments']],
  ],
  ['no name', { ...done, business_name: null }, 0, []],
] as const)('what a business lacks with %s', (_case, fields, clientCount, expected) => {
  const items = setupItems(profile(fields), clientCount);
  expect(items.map(({ key, action }) => [key, 'target' in action && action.target])).toEqual(expected);
});

test('says how much waits, and the first three things that the card processor asks for', () => {
  const items = setupItems(
    profile({
      ...manual,
      stripe_pending_balance_cents: 250,
      stripe_requirements_due: ['representative.dob.month', 'tos', 'external_account', 'company.tax_id', 'x'],
    }),
    3,
  );
  const [payout, requirements] = items;
  expect(payout!.subtitle).toContain('You have £2.50 sitting');
  expect(payout!.action).toMatchObject({ url: expect.stringMatching(/^https:.*\/settings\/payouts$/) });
  expect(requirements!.subtitle).toMatch(/^Date of birth, tos, Bank account, \+2 more\./);
});

test('what was put off is back after a week; what is urgent can’t be', async () => {
  const told = vi.fn();
  const stop = subscribeSetupDismissals(told);
  setClock('2025-03-03T08:00[UTC]');
  const half = profile({ stripe_account_id: 'acct_1' });
  const { result, rerender, unmount } = renderHook(({ shown }) => useSetupChecklist(shown, 0), {
    initialProps: { shown: half as BusinessProfile | null },
  });
  const keys = () => result.current.items.map(({ key }) => key);
  expect(keys()).toEqual(['finish_stripe', 'add_first_client']);
  await act(async () => {
    await dismissSetupItem('finish_stripe', 'olive');
    await dismissSetupItem('add_first_client', 'olive');
  });
  await waitFor(() => expect(keys()).toEqual(['finish_stripe']));
  expect(result.current.hasUrgent).toBe(true);
  rerender({ shown: null });
  expect(result.current).toEqual({ items: [], hasUrgent: false });
  unmount();

  expect(told).toHaveBeenCalledTimes(2);
  stop();
  expect(await isSetupItemDismissed('add_first_client', 'nora')).toBe(false);
  for (const [now, isHidden] of [
    ['2025-03-10T07:59[UTC]', true],
    ['2025-03-10T08:00[UTC]', false],
    ['2025-03-03T07:59[UTC]', false], // the clock was set back
  ] as const) {
    setClock(now);
    expect(await isSetupItemDismissed('add_first_client', 'olive')).toBe(isHidden);
  }
});
