import { cleanup, render, screen } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { phoneFrame } from '../../../tests/support/phoneFrame.ts';
import { findAndPress, press } from '../../../tests/support/taps.ts';
import { FiskilSandboxPanel } from './FiskilSandboxPanel';
import { createFiskilSession, fiskilReturn } from './sandboxData';
import { canUseFiskilSandbox } from './switch';

vi.mock('./switch', { spy: true });

const backend = freshBackend();
freshPhone(backend);
afterEach(cleanup);

const PATH = '/functions/v1/fiskil-sandbox';
const answer = (action: string, body: object) =>
  backend.faults.next({ path: PATH, body: `"action":"${action}"` }, { status: 200, body });
const line = (id: string, amountCents: number) => {
  return { id, description: id, amountCents, currency: 'AUD', status: 'POSTED', dateTime: null };
};

test('while it is off, nothing is asked of the backend', async () => {
  await expect(createFiskilSession()).rejects.toThrow('owner_required');
  expect(backend.faults.requests({ path: PATH })).toEqual([]);
});

test('the test bank’s payments are listed page by page, and a page that isn’t the bank’s stays shut', async () => {
  vi.mocked(canUseFiskilSandbox).mockReturnValue(true);
  answer('accounts', { accounts: [{ id: 'a', name: 'Savings', mask: '123' }] });
  answer('transactions', { transactions: [line('Rent', -5000), line('Tip', 700)], nextCursor: 'next' });
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <FiskilSandboxPanel />
    </SafeAreaProvider>,
  );
  press(/^Australian bank feed/);
  await screen.findByRole('button', { name: 'Savings · 123' });
  screen.getByText('-$50.00');

  answer('transactions', { transactions: [line('Tip', 800), line('Sale', 900)], nextCursor: null });
  await findAndPress('Load more');
  await screen.findByText('$9.00');
  expect(screen.getAllByText(/^(Rent|Tip|Sale)$/).map(({ textContent }) => textContent)).toEqual([
    'Rent',
    'Tip',
    'Sale',
  ]);

  answer('session', { authUrl: 'https://elsewhere.example/consent' });
  press('Connect test bank');
  await screen.findByText(/^Couldn’t load the test bank/);
});

test.each([
  ['http://localhost:4600/fiskil-sandbox/return?result=success', 'success'],
  ['http://localhost:4600/fiskil-sandbox/return?result=done', null],
  ['http://localhost:4600/fiskil-sandbox/return/more?result=success', null],
  ['http://me:secret@localhost:4600/fiskil-sandbox/return?result=success', null],
  ['https://elsewhere.example/fiskil-sandbox/return?result=success', null],
])('the test bank’s page leads to %s', (address, returned) => {
  expect(fiskilReturn(address)).toBe(returned);
});
