import { toDateKey } from '@/core/businessDay';
import type { Row } from '@/core/database';
import { isMissingColumnError } from '@/core/dbErrors';
import { fetchJobsOfQuotes } from '@/invoicing/quotes/linkedJobsData';

/** The site visit at which a quote is priced. */
export interface QuoteVisit {
  state: 'booked' | 'visited';
  jobId: string;
  /** The booked day, or the day on which the visit was done. */
  date: string | null;
}

const QUOTE_VISIT_JOB_SELECT = 'id, quote_visit_id, scheduled_date, status, completed_at, archived';

type VisitJob = Pick<
  Row<'jobs'>,
  'id' | 'quote_visit_id' | 'scheduled_date' | 'status' | 'completed_at' | 'archived'
>;

/** `visits` is keyed by quote id. `supported` is false if the database has no site visits yet. */
export async function fetchQuoteVisits(
  businessId: string,
  quoteIds: readonly string[],
): Promise<{ visits: Map<string, QuoteVisit>; supported: boolean }> {
  try {
    const jobs = await fetchJobsOfQuotes(businessId, 'quote_visit_id', quoteIds, QUOTE_VISIT_JOB_SELECT);
    return { visits: quoteVisitsFromJobs(jobs), supported: true };
  } catch (failure) {
    if (!isMissingColumnError(failure)) throw failure;
    return { visits: new Map(), supported: false };
  }
}

/** For each quote the first visit that isn't done, else the last one that was. */
function quoteVisitsFromJobs(jobs: readonly VisitJob[]): Map<string, QuoteVisit> {
  const visits = new Map<string, QuoteVisit>();
  for (const job of jobs) {
    if (!job.quote_visit_id || job.archived) continue;
    const visit = visitOf(job);
    const held = visits.get(job.quote_visit_id);
    if (!held || replaces(visit, held)) visits.set(job.quote_visit_id, visit);
  }
  return visits;
}

function visitOf({ id, status, scheduled_date, completed_at }: VisitJob): QuoteVisit {
  if (status !== 'completed') return { state: 'booked', jobId: id, date: scheduled_date };
  const date = completed_at ? toDateKey(new Date(completed_at)) : scheduled_date;
  return { state: 'visited', jobId: id, date };
}

function replaces(visit: QuoteVisit, held: QuoteVisit): boolean {
  if (visit.state !== held.state) return visit.state === 'booked';
  const isEarlier = (visit.date ?? '') < (held.date ?? '');
  return visit.state === 'booked' ? isEarlier : !isEarlier;
}
