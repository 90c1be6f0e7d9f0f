/*
 * Runs the client's contract page against a test backend, and checks what it says when its view
 * and the stored contract drift apart. Each test opens a freshly sent contract, changes it from
 * the page or behind its back, and compares the text on screen, in some tests also the stored row.
 */
import { act as settled, render, screen } from '@testing-library/react';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../../../tests/support/backend';
import { setBusiness } from '../../../../tests/support/cards';
import { aWrittenContract } from '../../../../tests/support/contracts';
import { type } from '../../../../tests/support/fields';
import { findAndPress, press } from '../../../../tests/support/taps';
import { ContractPage } from './ContractPage';

const backend = freshBackend();
/**
 * Matches only the page's reads, by the action in the request body. Accepting and cancelling still
 * get through.
 */
const READING = { body: '"read"' };

beforeAll(() => setBusiness(backend, { country: 'US', tzid: 'America/Chicago' }));
beforeEach(() => backend.faults.reset());

/**
 * Waits for the banner of an open contract, so the tests start with a loaded page.
 */
async function openPage() {
  const written = await aWrittenContract(backend);
  await written.send();
  render(<ContractPage query={new URLSearchParams({ t: written.contract.share_token })} />);
  await screen.findByText(/sent you this agreement/);
  return written;
}

test('a signature of which the page couldn’t read can be given again', async () => {
  const { now } = await openPage();
  type('Type your full name', 'Gil Park');
  // Fails each read until it is released, including the reload right after the tap.
  const deadZone = backend.faults.next(READING, 'cut', { times: Infinity });
  press('Accept');
  await screen.findByRole('alert', { name: /^We couldn’t confirm that/ });
  // The signature did arrive; only the page doesn't know.
  expect((await now()).status).toBe('signed');
  deadZone.release();
  press('Accept');
  // Once in the banner and once below the contract, where the name field was.
  expect(await screen.findAllByText(/^Accepted on .* by Gil Park/)).toHaveLength(2);
  expect(screen.queryByRole('alert')).toBeNull();
});

test('who cancels on a page that was left open too long is told so', async () => {
  const { change, now } = await openPage();
  type('Type your full name', 'Gil Park');
  press('Accept');
  await screen.findAllByText(/You can cancel without penalty/);
  // The page still shows its cancel button, since it hasn't read the contract again.
  await change('cooling_off_ends_at = now()');
  press('Cancel');
  await findAndPress('Cancel agreement');
  await screen.findByRole('alert', {
    name: 'The last day to cancel here has passed. Please contact Field & Daughters.',
  });
  expect((await now()).status).toBe('signed');
});

test('who was given notice can still cancel without penalty', async () => {
  const { act, now } = await openPage();
  type('Type your full name', 'Gil Park');
  press('Accept');
  await screen.findAllByText(/You can cancel without penalty/);
  await act({ action: 'cancel' });
  // Coming back to the tab makes the page reload. Without it, the notice wouldn't show yet.
  await settled(async () => void document.dispatchEvent(new Event('visibilitychange')));
  await screen.findByText(/^Service from .* ends on .*\. You can cancel without penalty until/);
  press('Cancel');
  await findAndPress('Cancel agreement');
  await screen.findByText(/^You cancelled this agreement/);
  expect((await now()).cancelled_by).toBe('client');
});

test('who accepts what was withdrawn meanwhile reads so where they tapped', async () => {
  const { act } = await openPage();
  await act({ action: 'cancel' });
  type('Type your full name', 'Gil Park');
  press('Accept');
  // The reload finds another standing than the one at the tap, so the page shows the new state and
  // no error.
  expect(await screen.findAllByText(/withdrew this agreement/)).toHaveLength(2);
});

test('who comes back to a tab that was left open reads how the contract stands now', async () => {
  const { act } = await openPage();
  await act({ action: 'cancel' });
  await settled(async () => void document.dispatchEvent(new Event('visibilitychange')));
  expect(await screen.findAllByText(/withdrew this agreement/)).toHaveLength(2);
});
