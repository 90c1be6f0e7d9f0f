import { formatJobFromDB } from '@/jobs/job';
import type { HomeJob } from '@/run/home/types';
import { aClient, aJob } from './records.ts';

/** A job as the home screen holds it. */
export const aHomeJob = (fields: Partial<HomeJob> = {}): HomeJob => ({
  ...formatJobFromDB({ ...aJob(), clients: aClient() }),
  has_authority: false,
  has_prepaid: false,
  assigned_to_name: null,
  assigned_to_color: null,
  helper_name: null,
  helper_color: null,
  ...fields,
});
