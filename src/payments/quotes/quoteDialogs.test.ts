import { expect, test } from 'vitest';
import { __registerDialogHost, type DialogRequest } from '@/core/dialogs';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { aClient, anInvoice } from '../../../tests/support/records';
import { confirmResendNewDate } from './quoteDialogs';

const backend = freshBackend();
freshPhone(backend);

test('the question before a resend names the invoice address, and is asked also without one', async () => {
  const client = aClient({ name: 'Kit', email: 'kit@example.com', invoice_email: 'bills@example.com' });
  const quote = anInvoice({ type: 'quote', client_id: client.id });
  await backend.insert('clients', [client]);
  await backend.insert('invoices', [quote]);
  const asked: DialogRequest[] = [];
  __registerDialogHost(async (request) => asked.push(request) === 1);

  expect(await confirmResendNewDate(quote.id, '2031-01-08')).toBe(true);
  backend.faults.next({ path: '/rest/v1/invoices' }, { status: 400 });
  expect(await confirmResendNewDate(quote.id, '2031-01-08', ' Kit Noble ')).toBe(false);
  expect(asked).toMatchObject([
    { message: expect.stringMatching(/^It goes to Kit \(bills@example.com\) .* 2031\.$/) },
    { message: expect.stringMatching(/^It goes to Kit Noble by email/) },
  ]);
});
