import { daysAfter } from '../businessDay.ts';
import type { Server } from '../clients.ts';
import type { Query } from '../query.ts';
import { type CrewEstimate, estimateCrewPay } from './crewPay.ts';
import { daysAround } from './sections.ts';
import type { ClockEntry, TimesheetJob, TimesheetMember } from './types.ts';

// The records by which the crew is paid. The app reads them with the member's rights, functions with all rights.

export interface Reader {
  client: Server;
  /** Every row of a query, or a failure. */
  readAll: <Row>(query: Query<Row>) => Promise<Row[]>;
  /** The business's calendar day at a moment. */
  dayOf: (moment: string) => string;
}

/**
 * What the crew's hours of these days cost; null for a business without a crew. A null `startKey` or `endKey` sets no
 * limit.
 */
export async function readCrewEstimate(
  reader: Reader,
  members: readonly TimesheetMember[],
  businessId: string,
  startKey: string | null,
  endKey: string | null,
): Promise<CrewEstimate | null> {
  const { client, readAll } = reader;
  const [first, last] = [startKey ?? '2000-01-01', endKey ?? '2999-12-31'];
  const [firstDay, lastDay] = daysAround(first, last);
  const crewIds = members.map(({ user_id }) => user_id).filter((userId) => userId !== businessId);
  if (!crewIds.length) return null;

  const entries = () =>
    client
      .from('time_entries')
      .select('*')
      .eq('business_id', businessId)
      .in('user_id', crewIds)
      .gte('scheduled_date', firstDay)
      .lte('scheduled_date', lastDay)
      .order('id');
  const jobs = () =>
    client
      .from('jobs')
      .select(
        'id, assigned_to, helper_id, status, scheduled_date:worked_on, started_at, completed_at, duration_minutes',
      )
      .eq('user_id', businessId)
      .not('archived', 'is', true)
      .or(`assigned_to.in.(${crewIds.join()}),helper_id.in.(${crewIds.join()})`)
      .gte('worked_on', firstDay)
      .lte('worked_on', lastDay)
      .order('id');
  const [entryRows, jobRows, formerStays] = await Promise.all([
    readAll<ClockEntry>(entries),
    readAll<TimesheetJob>(jobs),
    readFormerStays(reader, businessId, firstDay, lastDay),
  ]);
  const isCounted = (day: string) => day >= first && day <= last;
  return estimateCrewPay(members, [...jobRows, ...formerStays], entryRows, businessId, isCounted);
}

interface Stay {
  id: string;
  worker_id: string;
  arrived_at: string;
  departed_at: string | null;
  corrected_arrived_at: string | null;
  corrected_departed_at: string | null;
}

/**
 * If a job's timer begins anew, perhaps for somebody else, the time until then is kept as a former stay. Returns each
 * of these as a job of its own, for the member who was there.
 */
export async function readFormerStays(
  { client, readAll, dayOf }: Reader,
  businessId: string,
  first: string,
  last: string,
): Promise<TimesheetJob[]> {
  const stays = await readAll<Stay>(() =>
    client
      .from('job_time_logs')
      .select('id, worker_id, arrived_at, departed_at, corrected_arrived_at, corrected_departed_at')
      .match({ user_id: businessId, is_former: true, ignored: false })
      .is('removed_at', null)
      // A day more on both sides, as time zones differ
      .gte('arrived_at', daysAfter(first, -1))
      .lt('arrived_at', daysAfter(last, 2))
      .order('id'),
  );
  return stays.flatMap((stay): TimesheetJob[] => {
    const started_at = stay.corrected_arrived_at ?? stay.arrived_at;
    const day = dayOf(started_at);
    if (day < first || day > last) return [];
    return [
      {
        id: stay.id,
        assigned_to: stay.worker_id,
        helper_id: null,
        status: 'pending',
        scheduled_date: day,
        started_at,
        completed_at: stay.corrected_departed_at ?? stay.departed_at,
        duration_minutes: null,
      },
    ];
  });
}
