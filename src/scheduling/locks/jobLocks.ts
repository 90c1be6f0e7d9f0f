/** What locks a job to a time of its day such as "07:30", or with null sets it free. */
export const lockUpdate = (time: string | null): { fixed_start_time: string | null } => ({
  fixed_start_time: time,
});
