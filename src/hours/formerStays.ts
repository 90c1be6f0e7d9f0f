import { getClient } from '@/core/backend/state';
import { getIsoDateInTz, resolveBusinessTz } from '@/core/businessDay';
import { readAllPages } from '@/core/readAllPages';
import { type Reader, readFormerStays } from '../../supabase/functions/_shared/hours/records';
import type { TimesheetJob } from '../../supabase/functions/_shared/hours/types';

/** Reads the records of hours as the member who is signed in. */
export const hoursReader = (readAll: Reader['readAll'] = readAllPages): Reader => ({
  client: getClient(),
  readAll,
  dayOf: (moment) => getIsoDateInTz(resolveBusinessTz(), moment),
});

export const fetchFormerStays = (businessId: string, first: string, last: string): Promise<TimesheetJob[]> =>
  readFormerStays(hoursReader(), businessId, first, last);
