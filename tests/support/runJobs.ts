import { formatJobFromDB } from '@/jobs/job';
import type { RunJob } from '@/run/cards/jobCard/types';

/** Ada's pending visit of Monday, 6 January 2025, as a run holds it. */
export const aRunJob = (fields: Partial<RunJob> = {}): RunJob => ({
  ...formatJobFromDB({
    id: 'job',
    service_type: 'Lawn mowing',
    price: 60,
    duration_minutes: 30,
    scheduled_date: '2025-01-06',
    clients: { id: 'ada', name: 'Ada Fern', address_text: '12 Fern Lane', phone: '0400 111 222' },
  }),
  calculated_window: '~ 09:15 - 09:45',
  ...fields,
});
