import { render, screen, waitFor } from '@testing-library/react';
import { useEffect } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { playCardKit } from '../../../tests/support/cardKit.tsx';
import { withCardAccount } from '../../../tests/support/cards.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { findAndPress, press } from '../../../tests/support/taps.ts';
import { setCachedCountry } from '@/core/identity';
import { findCardKit } from '@/platform/cardKit';
import { externalPage } from '@/platform/externalPage';
import { StripeEmbeddedOnboarding } from './StripeEmbeddedOnboarding';
import { useStripeOnboarding } from './useStripeOnboarding';

vi.mock('@/platform/cardKit', { spy: true });

const backend = freshBackend();
const phone = freshPhone(backend);
withCardAccount(backend);

const SESSION = { path: '/functions/v1/stripe-create-account-session' };
const isCovered = () => screen.queryByText('Loading Stripe…') !== null;

let kit: ReturnType<typeof playCardKit>;
beforeEach(() => {
  kit = playCardKit();
  setCachedCountry('AU');
});

function SetupScreen({ onDone }: { onDone: () => void }) {
  const onboarding = useStripeOnboarding(onDone);
  // eslint-disable-next-line react/exhaustive-deps -- once, as a tap would
  useEffect(() => onboarding.startEmbeddedFlow(), []);
  return (
    <StripeEmbeddedOnboarding
      visible={onboarding.embeddedVisible}
      onClose={onboarding.closeEmbedded}
      onUnavailable={onboarding.embeddedUnavailable}
      onLinkExisting={onboarding.linkExistingFromEmbedded}
    />
  );
}

function startSetup() {
  const onDone = vi.fn();
  render(<SetupScreen onDone={onDone} />);
  return onDone;
}

test('the form can be loaded again after a failure, and leaving it is reported', async () => {
  const onDone = startSetup();
  await findAndPress('form failed');
  press('Retry');
  await screen.findByText('form loaded');
  expect(isCovered()).toBe(true);
  press('form loaded');
  expect(isCovered()).toBe(false);
  expect(backend.faults.requests(SESSION)).toHaveLength(2);

  press('form left');
  expect(onDone).toHaveBeenCalledOnce();
});

test('a browser, which has no such form, leads to the processor’s page at once', async () => {
  vi.mocked(findCardKit).mockReturnValue(null);
  const open = vi.spyOn(externalPage, 'open').mockResolvedValue({ type: 'cancel' });
  const onDone = startSetup();
  await waitFor(() => expect(onDone).toHaveBeenCalledOnce());
  expect(open).toHaveBeenCalledOnce();
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('each of an instance’s secrets is a new one, the first without a further request', async () => {
  startSetup();
  await screen.findByText('form loaded');
  const { fetchClientSecret } = kit.createInstance.mock.calls[0]![0];
  const first = await fetchClientSecret();
  expect(backend.faults.requests(SESSION)).toHaveLength(1);
  expect(await fetchClientSecret()).not.toBe(first);
});

test.each([
  [{ success: false, code: 'us_platform_unavailable' }, /is being moved/, false],
  [{ success: true, client_secret: 'secret', publishable_key: '' }, /^Stripe couldn't load/, true],
])('an account session of %j', async (body, message, offersMore) => {
  backend.faults.next(SESSION, { status: 200, body });
  startSetup();
  await screen.findByText(message);
  expect(screen.queryAllByRole('button', { name: /Retry|Open in browser/ })).toHaveLength(offersMore ? 2 : 0);
});

test.each([
  [{ type: 'success', url: 'tavrel://stripe-return' }, 1, []],
  [{ type: 'cancel' }, 1, []],
  [
    { type: 'success', url: 'tavrel://stripe-return?error=access_denied' },
    0,
    [/^Stripe setup was cancelled/],
  ],
  [{ type: 'locked' }, 0, []],
])('the browser ends with %j', async (outcome, timesDone, toasts) => {
  vi.spyOn(externalPage, 'open').mockResolvedValue(outcome);
  const close = vi.spyOn(externalPage, 'close').mockClear();
  const prepare = vi.spyOn(externalPage, 'prepare').mockClear();
  const onDone = startSetup();
  await findAndPress('form failed');
  press('Open in browser instead');
  // Must happen during the tap: browsers block windows that open later.
  expect(prepare).toHaveBeenCalledTimes(1);
  await waitFor(() => expect(close).toHaveBeenCalled());
  expect(onDone).toHaveBeenCalledTimes(timesDone);
  expect(phone.toasts).toEqual(toasts.map((text) => expect.stringMatching(text)));
});

test.each([
  [400, { success: false, code: 'oauth_unavailable_us' }, /^Connection Failed — Connecting an existing/],
  [200, { success: true, url: 'javascript:alert(1)' }, /^Connection Failed — Could not connect to Stripe/],
])('linking is answered with %i %j', async (status, body, toast) => {
  backend.faults.next({ path: '/functions/v1/stripe-connect-oauth/init' }, { status, body });
  const onDone = startSetup();
  await findAndPress('Link existing Stripe account');
  await waitFor(() => expect(phone.toasts).toEqual([expect.stringMatching(toast)]));
  expect(onDone).not.toHaveBeenCalled();
});

test.each(['cut', 'lost-answer'] as const)('a linked account is taken despite a %s', async (fault) => {
  const query = (sql: string) => backend.regions.AU.db.query(sql, [people.owner.id]);
  await query('update profiles set stripe_account_id = null where id = $1');
  const { rows } = await query(
    `insert into account_setups (user_id, via, stripe_account_id) values ($1, 'linked', 'acct_own') returning id`,
  );
  const url = `tavrel://stripe-return?result=${rows[0].id}`;
  vi.spyOn(externalPage, 'open').mockResolvedValue({ type: 'success', url });
  backend.faults.next({ path: '/functions/v1/stripe-connect-oauth/complete' }, fault);
  const onDone = startSetup();
  await findAndPress('Link existing Stripe account');
  await waitFor(() => expect(onDone).toHaveBeenCalledOnce());
  const linked = await query('select stripe_account_id from profiles where id = $1');
  expect(linked.rows).toEqual([{ stripe_account_id: 'acct_own' }]);
  expect(phone.toasts).toEqual([]);
});
