/*
 * Renders the credits page against a test backend and checks what a member reads there, and how a
 * purchase is followed once the tab has left for the card page. `open` waits for a status request
 * before it renders. A spy on `sitePage.goTo` catches the address that the tab would leave for,
 * and `cards.finishPage` plays the buyer at that address. Rendering `BuyTextsPage` again then
 * plays the return: the new page knows of the purchase only from what the tab has stored.
 */
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import '../../../tests/support/screens.ts';
import { withTextSender } from '../../../tests/support/sms.ts';
import { findAndPress, isOff } from '../../../tests/support/taps.ts';
import { setCachedCountry, setCachedRole } from '@/core/identity';
import { sitePage } from '@/platform/sitePage';
import { fetchServerSmsStatus, publishSmsStatus } from '../serverSms';
import { BuyTextsPage } from './BuyTextsPage';

const backend = freshBackend();
const phone = freshPhone(backend);
withTextSender(backend);
const CHECKOUT = '/functions/v1/sms-pack-checkout';

// Tests below change the role or the country, so each starts again as `admin`, which counts as the
// owner here. A purchase left in the tab by an earlier test would make the next page start by
// checking a payment.
beforeEach(() => {
  setCachedRole('admin');
  setCachedCountry('AU');
  publishSmsStatus(people.owner.id, 'not_here'); // the phone knows no status yet
  sessionStorage.clear();
});
afterEach(cleanup);

async function open() {
  await fetchServerSmsStatus(true);
  return render(<BuyTextsPage />);
}

// The rows walk through the branches of `Credits` and `Shop`: a step other than `approved`, an
// approved status without an offer, and then the reasons for having no status at all.
test.each<[string, string, object | 'cut', RegExp]>([
  ['whose texts are off', 'AU', { ok: true, step: 'not_started' }, /are turned off/],
  ['whose region has no pack', 'AU', { ok: true, step: 'approved', pack_offer: null }, /aren't sold/],
  ['whose region sends no texts', 'US', { ok: false, error: 'feature_off' }, /aren't open for your business/],
  ['in another country', 'GB', {}, /can't text clients in your country/],
  ['without a connection', 'AU', 'cut', /^Couldn't check texting/],
])('an owner %s reads why there is nothing to buy', async (_who, country, body, reason) => {
  setCachedCountry(country);
  const answer = body === 'cut' ? body : { status: 200, body };
  // The fault lasts, since the page may ask for the status again after `open` has asked.
  backend.faults.next({ path: '/functions/v1/sms-sender-setup' }, answer, { times: Infinity });
  await open();
  await screen.findByText(reason);
  // Checked only after the reason is on screen. While the status loads there is no button either,
  // so an earlier check would pass for nothing.
  expect(screen.queryByRole('button', { name: /^Buy/ })).toBeNull();
});

test('office staff leave the buying to the owner', async () => {
  await phone.signIn('office');
  setCachedRole('office');
  render(<BuyTextsPage />);
  screen.getByText('Only the owner of the business can buy SMS credits.');
});

test('until the bank has answered, nothing more is sold, and a lost answer is asked for again', async () => {
  const { cards } = backend.regions.AU;
  const left = vi.spyOn(sitePage, 'goTo').mockReturnValue();
  const { unmount } = await open();
  await findAndPress('Buy for $20');
  await vi.waitFor(() => expect(left).toHaveBeenCalled());
  // Leaving for the card page destroys this page's state, so the page rendered below must start
  // from the stored pack alone.
  unmount();
  const { payment_intent } = await cards.finishPage(left.mock.calls[0]![0], 'card', 'settles_later');

  // Set only now, because opening the checkout uses the same path. The first question about the
  // outcome gets no answer, and `fetchPurchaseEnd` asks again after three seconds.
  backend.faults.next({ path: CHECKOUT }, 'lost-answer');
  render(<BuyTextsPage />);
  await screen.findByText('Checking your payment…');
  expect(isOff('Buy for $20')).toBe(true);
  cards.events.hold();
  // A `paid` outcome isn't enough to end the check: the new status must have been read too. If
  // that read fails, the next try asks for both again.
  backend.faults.next({ path: '/functions/v1/sms-sender-setup' }, 'cut'); // the new balance arrives later
  await cards.settle(payment_intent!);
  cards.events.hold(false);
  await screen.findByText('Thank you. Your credits have arrived.');
  // Needs no waiting, because the thank-you is held back until the new balance has been read.
  screen.getByText('500 credits left');
  expect(isOff('Buy for $20')).toBe(false);
});

test('who read too early that nothing was bought reads of the credits, and the early page takes it back', async () => {
  const left = vi.spyOn(sitePage, 'goTo').mockReturnValue();
  const lookAwayAndBack = () => document.dispatchEvent(new Event('visibilitychange'));
  await open();
  await findAndPress('Buy for $20');
  await vi.waitFor(() => expect(left).toHaveBeenCalled());
  lookAwayAndBack(); // while the processor's page is loading
  await screen.findByText(/^Nothing was bought/);

  await backend.regions.AU.cards.finishPage(left.mock.lastCall![0]);
  // The first page stays mounted, like one that the browser's Back restores with its old notice.
  // Both pages share the purchase stored in the tab.
  render(<BuyTextsPage />);
  await screen.findByText('Thank you. Your credits have arrived.');
  // The second page removed the stored pack when it read `paid`. The early page now finds no
  // purchase, and so drops its "Nothing was bought".
  lookAwayAndBack();
  await vi.waitFor(() => expect(screen.queryByText(/^Nothing was bought/)).toBeNull());
});
