import type { admin as english } from '../en/teamJobs';
import type { Translation } from '../translation';

export const admin: Translation<typeof english> = {
  declinedSuffix: ' (rechazados: {count})',
  fromJobTimes: ' (según los trabajos)',
  jobsAssignedToYouTitle: 'Trabajos asignados a ti',
  jobsForDate: 'Trabajos para el {date}: {count}',
  jobsMovedTo: 'Trabajos pasados a {name}: {count}',
  jobsReassignedTitle: 'Trabajos reasignados',
  margin: 'Margen: {amount}',
};
