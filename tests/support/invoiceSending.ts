import { computeWizardFinancials } from '@/invoicing/financials';
import type { BilledJob, InvoiceSendRequest } from '@/invoicing/types';
import type { Row } from '../../local/rows.ts';
import type { TestBackend } from './backend.ts';
import { people } from './people.ts';
import { aClient, aJob } from './records.ts';

/** An invoice for one mowing of 60, without tax or fee. */
export function aSendRequest(job: BilledJob, fields: Partial<InvoiceSendRequest> = {}): InvoiceSendRequest {
  const { items = [{ description: 'Mowing', price: 60 }], isQuote = false } = fields;
  const terms = { items, isQuote, isTaxInclusive: true, gstFree: false };
  return {
    job,
    profile: { tzid: 'Australia/Sydney', country: 'AU', business_name: 'Olive Mows' },
    userId: people.owner.id,
    financials: computeWizardFinancials({ ...terms, profile: null, passFees: false }),
    ...terms,
    ...fields,
  };
}

/** A new client's visit, as the invoice wizard holds it. The phone's copy doesn't have it. */
export async function aVisitToBill(
  backend: TestBackend,
  fields: Partial<Row<'jobs'>> = {},
  clientFields: Partial<Row<'clients'>> = {},
) {
  const client = aClient(clientFields);
  const job = aJob({ client_id: client.id, ...fields });
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [job]);
  return { ...job, clients: client };
}

/** The client's invoices and quotes, oldest first. */
export async function documentsOf(backend: TestBackend, clientId: string): Promise<Row<'invoices'>[]> {
  const { rows } = await backend.regions.AU.db.query(
    'select to_jsonb(i) as found from invoices i where client_id = $1 order by created_at',
    [clientId],
  );
  return rows.map(({ found }) => found);
}
