interface Props {
  jobId: string;
  /** Whether it is in sight: only then it loads. */
  active?: boolean;
  scheduledDate?: string | null;
  hideWhenEmpty?: boolean;
}

/** The times that were recorded on a job. Empty for now: none are recorded yet. */
export const JobTimeVisits = (_props: Props) => null;
