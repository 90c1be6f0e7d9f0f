import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { phoneFrame } from '../../../tests/support/phoneFrame.ts';
import { aClient, anInvoice } from '../../../tests/support/records.ts';
import '../../../tests/support/screens.ts';
import { findAndPress, isOff, press } from '../../../tests/support/taps.ts';
import { getClient } from '@/core/backend/state';
import { setCachedCountry } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { flushRemoteEvents } from '@/core/logging/remoteEvents';
import { t } from '@/i18n/messages';
import { accountDeletionErrorKey } from './accountDeletionErrorKey';
import { DeleteAccountRow } from './DeleteAccountRow';

const backend = freshBackend();
freshPhone(backend);
beforeEach(() => setCachedCountry('AU'));
afterEach(cleanup);

const answerField = () => screen.getByRole('textbox');
const type = (value: string) => fireEvent.change(answerField(), { target: { value } });
const session = async () => (await getClient().auth.getSession()).data.session;

async function openLastStep(): Promise<void> {
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <DeleteAccountRow />
    </SafeAreaProvider>,
  );
  press('Delete account');
  fireEvent.click(await screen.findByRole('radio', { name: 'Something else' }));
  type(' Too dear  ');
  expect(isOff('Continue')).toBe(true);
  type(' Too dear!! ');
  press('Continue');
  press('I UNDERSTAND, CONTINUE');
  press('SKIP, DELETE ANYWAY');
  type('DELETE');
}

test.each([
  ['[object]', true, true, 'settings.deleteAccountTimeoutError'],
  ['', false, true, 'settings.deleteAccountBankCloseFailed'],
  ['BANK_FEEDS_DISCONNECT_FIRST', false, false, 'settings.deleteAccountBankCloseFailed'],
  ['Refused: autopay_payment_in_progress', false, false, 'settings.deleteAccountPaymentInProgress'],
  ['Invoice delivery in progress', false, false, 'settings.deleteAccountPaymentInProgress'],
  ['import_in_progress', false, false, 'settings.deleteAccountFailedGeneric'],
  [undefined, false, false, 'settings.deleteAccountFailedGeneric'],
])('what tells an owner about the failure %j (%s, %s)', (message, timedOut, bankCloseFailed, key) => {
  expect(accountDeletionErrorKey(message, timedOut, bankCloseFailed)).toBe(key);
});

test('a business is not deleted while its bank may still be linked, or money is under way', async () => {
  backend.faults.next({ path: /bank-feed-au/ }, 'cut');
  const invoice = anInvoice();
  await backend.insert('invoices', [invoice]);
  await backend.insert('invoices_to_collect', [
    { user_id: people.owner.id, invoice_id: invoice.id, way: 'email' },
  ]);
  backend.faults.next({ path: '/rest/v1/profiles' }, { status: 500 });
  await openLastStep();
  screen.getByText(t('settings.deleteCheckCardAccount'));
  press('DELETE MY ACCOUNT');
  await screen.findByText(t('settings.deleteAccountBankCloseFailed'));
  expect(backend.faults.requests({ path: /delete_user_account/ })).toEqual([]);
  await findAndPress('DELETE MY ACCOUNT');
  await screen.findByText(t('settings.deleteAccountPaymentInProgress'));
  expect(screen.queryByText(t('settings.deleteAtApple'))).toBeNull();
  expect(await session()).not.toBeNull();
  await backend.regions.AU.db.query('delete from invoices');
});

test('an owner deletes the business, although the first answer is lost and the sign-out fails', async () => {
  await backend.insert('clients', [aClient(), aClient({ archived: true })]);
  await backend.insert('invoices', [anInvoice(), anInvoice({ status: 'void' })]);
  render(<DeleteAccountRow />);
  press('Delete account');
  fireEvent.click(await screen.findByRole('radio', { name: 'Something else' }));
  type('I retire now');
  press('Continue');
  for (const loss of ['1 client', '0 jobs', '2 invoices']) screen.getByText(loss);
  cleanup();

  await setBusiness(backend, { stripe_payout_interval: 'manual', stripe_pending_balance_cents: 123_456 });
  const signInWithApple = `update auth.users set raw_app_meta_data = '{"providers": ["apple"]}' where id = $1`;
  await backend.regions.AU.db.query(signInWithApple, [people.owner.id]);
  await openLastStep();
  await screen.findByText(t('settings.deleteAtApple'));
  screen.getByText(/still holds \$1,234\.56\. Pay it out/);
  type('delete');
  expect(isOff('DELETE MY ACCOUNT')).toBe(true);
  type('DELETE');
  logger.logEvent('receipt_photo_uploaded', { path: `${people.owner.id}/receipts/1.jpg` });
  backend.faults.next({ path: /log-events/ }, 'cut', { times: 2 });
  backend.faults.next({ path: /delete_user_account/ }, 'lost-answer');
  backend.faults.next({ path: /logout/ }, { status: 500 }, { times: Infinity });
  press('DELETE MY ACCOUNT');
  await screen.findByText(t('settings.deleteAccountTimeoutError'));
  expect(answerField()).toHaveProperty('value', 'DELETE');

  await findAndPress('DELETE MY ACCOUNT');
  await vi.waitFor(async () => expect(await session()).toBeNull(), 10_000);
  const { rows } = await backend.regions.AU.db.query('select role, reason, details from deletion_answers');
  expect(rows).toEqual([{ role: 'admin', reason: 'other', details: 'Too dear!!' }]);

  backend.faults.reset();
  await flushRemoteEvents();
  const naming = 'select from app_events where position($1 in body::text) > 0';
  expect((await backend.regions.AU.db.query(naming, [people.owner.id])).rowCount).toBe(0);
});
