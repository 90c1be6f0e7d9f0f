import { View } from 'react-native';
import { formatJobFromDB } from '@/jobs/job';
import { JobCard } from '@/run/cards/jobCard/JobCard';
import type { RunJob } from '@/run/cards/jobCard/types';
import type { WorkloadJob } from '@/scheduling/quickAddWorkload';
import type { RunTimeRow } from '@/scheduling/runTimes';

interface Props {
  /** In run order. */
  jobs: readonly RunTimeRow<WorkloadJob>[];
  tzid?: string | null;
}

/** A day's jobs, read-only. The list has no scrolling area of its own. */
export const DayJobList = ({ jobs, tzid }: Props) => (
  <View>
    {jobs.map((job) => (
      <JobCard key={job.id} item={toCardJob(job)} tzid={tzid} compact />
    ))}
  </View>
);

function toCardJob(job: RunTimeRow<WorkloadJob>): RunJob {
  const { clientId: client_id, clientName: client_name, address: client_address } = job;
  return { ...job, ...formatJobFromDB({ ...job, client_id, client_name, client_address }) };
}
