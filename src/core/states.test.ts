import { createClient } from '@supabase/supabase-js';
import { expect, test } from 'vitest';
import { aJob } from '../../tests/support/records';
import { formatJobFromDB } from '@/jobs/job';
import type { Database } from './database';
import { isOneOf } from './states';

// The type check fails if one of these lines compiles.
test('a misspelt state doesn’t compile', () => {
  const client = createClient<Database>('http://nowhere.test', 'key', { auth: { persistSession: false } });
  const jobs = client.from('jobs');
  // @ts-expect-error in a filter
  void jobs.select('id').eq('payment_status', 'unpayd');
  // @ts-expect-error in a list
  void jobs.select('id').in('status', ['pending', 'skiped']);
  // @ts-expect-error a state of invoices, not of jobs
  void jobs.update({ status: 'void' });
  // @ts-expect-error in a new row
  void client.from('invoices').insert({ user_id: 'sam', type: 'qoute' });
  // @ts-expect-error the backend doesn't know the phone's own state
  void jobs.update({ status: 'pending_sync' });

  const job = formatJobFromDB(aJob());
  // @ts-expect-error in a comparison
  expect(job.payment_status === 'unpayd').toBe(false);
  // @ts-expect-error in a set
  expect(isOneOf(['unpayd', 'failed'], job.payment_status)).toBe(false);
  expect(isOneOf(['unpaid', 'failed'], job.payment_status)).toBe(true);
});
