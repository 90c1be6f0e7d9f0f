import { expect, test } from 'vitest';
import { aRunJob } from '../../../tests/support/runJobs.ts';
import { getJobCardStatus } from './cardStatus';
import { resolveHomeJobAction } from './jobAction';
import type { RunJob } from './jobCard/types';

const season = { status: 'completed', seasonal_plan_id: 'plan' } as const;

test.each<[string, Partial<RunJob>, string | null, string]>([
  ['pending, of an autopay client', { has_authority: true }, 'done_invoice', 'done'],
  ['washed out', { status: 'washed_out' }, 'done_invoice', 'done'],
  ['a site visit', { quote_visit_id: 'quote', has_authority: true }, 'done', 'done'],
  ['covered by a prepaid balance', { has_prepaid: true }, 'done', 'done'],
  ['prepaid', { payment_status: 'prepaid' }, 'done', 'done'],
  ['invoiced ahead', { payment_status: 'invoiced', invoice_id: 'i' }, 'done', 'done'],
  ['seasonal', { seasonal_plan_id: 'plan' }, 'done', 'done'],
  ['seasonal, finished but not counted', { ...season, payment_status: 'failed' }, 'done', 'restore'],
  ['seasonal, on an invoice', { ...season, payment_status: 'failed', invoice_id: 'i' }, 'invoice', 'restore'],
  ['seasonal and counted', { ...season, payment_status: 'prepaid' }, null, 'restore'],
  ['finished, of an autopay client', { status: 'completed', has_authority: true }, 'charge', 'restore'],
  ['skipped', { status: 'skipped' }, 'restore', 'restore'],
] as const)('the main action of a job that is %s', (_case, fields, standard, crew) => {
  const job = aRunJob(fields);
  const actions = [false, true].map((isCrew) => resolveHomeJobAction(job, getJobCardStatus(job), isCrew));
  expect(actions).toEqual([standard, crew]);
});
