import type { Row } from '../../local/rows.ts';
import type { TestBackend } from './backend.ts';
import { runServerJob } from './billing.ts';
import { aClient, aJob, anInvoice } from './records.ts';

export const MAIL_SERVICE = { at: 'outside', path: '/mail/emails' } as const;
export const MAIL_EVENTS = { path: '/functions/v1/resend-webhook' } as const;

let lastNumber = 1000;

/** A sent invoice of 60 with its visit, for a new client with an e-mail address. */
export async function aMailableInvoice(
  backend: TestBackend,
  fields: Partial<Row<'invoices'>> = {},
  clientFields: Partial<Row<'clients'>> = {},
) {
  const invoice_number = ++lastNumber;
  const client = aClient({ email: `ada${invoice_number}@clients.example`, ...clientFields });
  const client_id = client.id;
  const items = [{ description: 'Mowing', price: 60 }];
  const invoice = anInvoice({
    client_id,
    invoice_number,
    items,
    share_token: `token-${client_id}`,
    ...fields,
  });
  const payment_status = invoice.status === 'draft' ? 'unpaid' : 'invoiced';
  const job = aJob({ client_id, invoice_id: invoice.id, status: 'completed', payment_status });
  await backend.insert('clients', [client]);
  await backend.insert('invoices', [invoice]);
  await backend.insert('jobs', [job]);

  const { db, outbox } = backend.regions.AU;
  return {
    client,
    invoice,
    job,
    /** Newest first. */
    mails: () => outbox.list().filter(({ subject }) => subject?.includes(String(invoice_number))),
    /** The invoice as it is now, with its visit and the statuses of its rows in `email_queue`. */
    now: async (): Promise<Row<'invoices'> & { job: Row<'jobs'>; noted: string[] }> => {
      const { rows } = await db.query(
        `select to_jsonb(i) || jsonb_build_object('job', j,
           'noted', array(select status from email_queue where invoice_id = i.id order by created_at)) as found
         from invoices i, jobs j where i.id = $1 and j.id = $2`,
        [invoice.id, job.id],
      );
      return rows[0].found;
    },
    change: (assignments: string) =>
      db.query(`update invoices set ${assignments} where id = $1`, [invoice.id]),
  };
}

export const sendQueuedMails = (backend: TestBackend) => runServerJob(backend, 'send-queued-mails');

/** How many mails leave during `work`. */
export async function countMailsDuring(
  { regions }: TestBackend,
  work: () => Promise<unknown>,
): Promise<number> {
  const { outbox } = regions.AU;
  const before = new Set(outbox.list());
  await work();
  return outbox.list().filter((message) => message.kind === 'email' && !before.has(message)).length;
}

/** A pending visit on 2 March 2026, for a new client with an e-mail address. */
export async function aMailableVisit(
  backend: TestBackend,
  fields: Partial<Row<'jobs'>> = {},
  clientFields: Partial<Row<'clients'>> = {},
) {
  const client = aClient({ name: 'Ada Fern', email: `ada${++lastNumber}@clients.example`, ...clientFields });
  const job = aJob({ client_id: client.id, scheduled_date: '2026-03-02', service_type: 'Mowing', ...fields });
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [job]);

  const { db, outbox } = backend.regions.AU;
  return {
    client,
    job,
    /** Newest first. */
    mails: () => outbox.list().filter(({ to }) => to === client.email),
    now: async (): Promise<Row<'jobs'>> =>
      (await db.query('select to_jsonb(jobs) as job from jobs where id = $1', [job.id])).rows[0].job,
    /** The statuses of the client's mails, oldest first. */
    noted: async (): Promise<string[]> => {
      const { rows } = await db.query(
        'select status from email_queue where client_id = $1 order by created_at',
        [client.id],
      );
      return rows.map(({ status }) => status);
    },
    change: (assignments: string) => db.query(`update jobs set ${assignments} where id = $1`, [job.id]),
  };
}
