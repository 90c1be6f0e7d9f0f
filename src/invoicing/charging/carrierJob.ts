import { generateLocalUuid } from '@/core/net';
import { insertJobOnline } from '@/jobs/writes/writeOnline';

const INSERT_MS = 15_000;

/** A charge needs a job, so an invoice without one gets a hidden job. Returns its id. */
export async function insertCarrierJob(job: {
  user_id: string;
  client_id: string;
  invoice_id: string;
  price: number;
}): Promise<string> {
  const id = generateLocalUuid();
  await insertJobOnline(
    {
      ...job,
      id,
      service_type: 'Invoice',
      status: 'completed',
      payment_status: 'unpaid',
      frequency: null,
      archived: true,
      scheduled_date: null,
    },
    INSERT_MS,
  );
  return id;
}
