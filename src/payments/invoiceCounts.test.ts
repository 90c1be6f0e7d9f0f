import { expect, test } from 'vitest';
import type { BackendClient } from '@/core/backend/state';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { aJob, anInvoice } from '../../tests/support/records.ts';
import { countUndeliveredInvoices } from './invoiceCounts';

const backend = freshBackend();

test('lost mail is counted once for each invoice, by its jobs alone where the database is older', async () => {
  const [both, byJob, byInvoice] = [{ email_status: 'bounced' }, {}, { email_status: 'complained' }].map(
    (fields) => anInvoice({ sent_via: 'email+sms', ...fields }),
  );
  // The job's booking e-mail bounced, so the invoice was texted.
  const texted = anInvoice({ sent_via: 'sms' });
  const textedAfterwards = anInvoice({ sent_via: 'sms', email_status: 'bounced' });
  await backend.insert('invoices', [both!, byJob!, byInvoice!, texted, textedAfterwards]);
  await backend.insert(
    'jobs',
    [both!, byJob!, byJob!, texted].map(({ id }) => aJob({ invoice_id: id, email_status: 'suppressed' })),
  );
  const count = async () => countUndeliveredInvoices(client, people.owner.id);
  const client = (await backend.clientFor('owner')) as unknown as BackendClient;
  expect(await count()).toBe(3);

  const body = { code: '42703', message: 'column invoices.email_status does not exist' };
  backend.faults.next({ path: '/rest/v1/invoices' }, { status: 400, body });
  expect(await count()).toBe(2);
  backend.faults.reset();
  expect(await count()).toBe(2);
  expect(backend.faults.requests({ path: /^\/rest\// })).toHaveLength(1);
});
