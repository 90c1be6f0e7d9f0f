import 'fake-indexeddb/auto';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { bookingPhone, lineOf } from '../../../tests/support/bookingPhone';
import { setBusiness } from '../../../tests/support/cards';
import '../../../tests/support/screens';
import { findAndPress } from '../../../tests/support/taps';
import { handleConfirm } from '@/booking/confirm/handleConfirm';
import { handleQuoteDelivery } from '@/booking/quote/delivery';
import { startSiteVisit } from '@/booking/quote/visitChoice';
import { getBusinessDateOffset } from '@/core/businessDay';
import { t } from '@/i18n/messages';
import { sendQuoteByEmail } from '@/payments/quotes/sendQuoteByEmail';
import { leaveField } from '@/platform/keyboard';
import { TaxQuestionSheet } from './TaxQuestionSheet';

vi.mock('@/platform/keyboard', async (original) => ({
  ...(await original<object>()),
  leaveField: vi.fn(),
}));

const backend = freshBackend();
const phone = bookingPhone(backend);

beforeEach(async () => {
  const unanswered = { invoice_setup_complete: false, is_gst_registered: false, custom_tax_rate: null };
  await setBusiness(backend, { country: 'US', show_bank_on_invoices: false, ...unanswered });
  await phone.query("update clients set email = 'wes@clients.example' where id = $1", phone.client.id);
  render(<TaxQuestionSheet />);
});
afterEach(cleanup);

async function charge(percent: string): Promise<void> {
  fireEvent.click(await screen.findByRole('radio', { name: /^Yes/ }));
  fireEvent.change(screen.getByLabelText('Sales Tax rate (%)'), { target: { value: percent } });
  await findAndPress('Save and continue');
}

const quotes = () =>
  phone.query(
    `select id, status, total_amount::float as total from invoices where type = 'quote' and client_id = $1`,
    phone.client.id,
  );
const quoting = () =>
  phone.wizard({ lines: [lineOf('Deck wash', 500)], isQuote: true, quoteStage: 'delivery' });

test('the first quote waits for the tax question, and asks for what its invoice will', async () => {
  const w = await quoting();
  const left = handleQuoteDelivery(w, 'email');
  await findAndPress('Cancel');
  await left;
  // A phone's keyboard would cover the question's buttons.
  expect(leaveField).toHaveBeenCalled();
  expect([w.store.get().quoteStage, await quotes()]).toEqual(['delivery', []]);

  const sent = handleQuoteDelivery(w, 'email');
  await charge('8.25');
  await sent;
  expect(await quotes()).toMatchObject([{ status: 'sent', total: 541.25 }]);
});

test('a site visit needs no answer, and its quote gets the tax when it is sent', async () => {
  const w = await quoting();
  await startSiteVisit(w);
  const [draft] = await quotes();
  expect(draft).toMatchObject({ status: 'draft', total: 500 });

  const sent = sendQuoteByEmail(draft);
  await charge('8.25');
  expect(await sent).toBe(true);
  expect(await quotes()).toMatchObject([{ status: 'sent', total: 541.25 }]);
});

test('before a season is booked its owner settles the tax, and hears that no way to pay is set', async () => {
  const finish = getBusinessDateOffset(phone.day, 21);
  const w = await phone.wizard(
    { seasonal: true, frequency: 'Weekly', step: 'review', finish },
    { seasonalMode: true },
  );
  const left = handleConfirm(w);
  await findAndPress('Cancel');
  await left;

  const declined = handleConfirm(w);
  await findAndPress('Save and continue');
  await declined;
  expect(phone.dialog.mock.calls).toMatchObject([[{ title: t('seasonals.noRailTitle') }]]);
  expect(await phone.booked()).toEqual([]);

  phone.dialog.mockResolvedValue(true);
  await handleConfirm(w);
  expect(await phone.booked()).toHaveLength(4);
});
