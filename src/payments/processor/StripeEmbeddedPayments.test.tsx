import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { playCardKit } from '../../../tests/support/cardKit.tsx';
import { withCardAccount } from '../../../tests/support/cards.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { findAndPress } from '../../../tests/support/taps.ts';
import { setCachedCountry } from '@/core/identity';
import { StripeEmbeddedPayments } from './StripeEmbeddedPayments';

vi.mock('@/platform/cardKit', { spy: true });

const backend = freshBackend();
freshPhone(backend);
withCardAccount(backend);

test('payouts and payments load side by side, and each showing begins anew', async () => {
  const isCovered = () => screen.queryByText('Loading Stripe…') !== null;
  playCardKit();
  setCachedCountry('AU');
  const sheet = (visible: boolean) => <StripeEmbeddedPayments visible={visible} onClose={() => {}} />;
  const choose = (name: string) => fireEvent.click(screen.getByRole('tab', { name }));
  const { rerender } = render(sheet(true));
  await findAndPress('payouts loaded');
  expect(isCovered()).toBe(false);
  choose('Payments');
  expect(isCovered()).toBe(true);
  choose('Payouts');
  expect(isCovered()).toBe(false);

  choose('Payments');
  rerender(sheet(false));
  rerender(sheet(true));
  await screen.findByRole('tab', { name: 'Payouts', selected: true });
  expect(isCovered()).toBe(true);
  expect(backend.faults.requests({ path: '/functions/v1/stripe-create-account-session' })).toHaveLength(2);
});
