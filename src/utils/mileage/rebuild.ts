import { getClient } from '@/core/backend/state';
import { isIsoDay } from '@/core/businessDay';
import { readAllPages, readReportPages } from '@/core/readAllPages';
import type { RecordedLeg } from './dayPlan';
import { knownRoads, lookUpRoads } from './dayRoads';
import { DAY_JOB_SELECT, type DriverDay, driverDay, driversOf, type PhoneRecord } from './driverDay';
import { readLegEvidenceGaps } from './legEvidence';
import { CALL_MS, canManageMileage } from './member';
import { readStops } from './phoneStops';
import { type MileageContext, type MileageTrip, TRIP_SELECT } from './records';
import { businessToday } from './totals';
import { loadVisits } from './workerVisits';
import { type RebuildOptions, writeDriverDay } from './writeDriverDay';

export const MAX_REBUILD_DAYS = 14;

export interface RebuildResult {
  days: number;
  /** Trips added, changed or removed */
  written: number;
  /** Drivers' days that went wrong or were left for later. Above 0 the rebuild is incomplete. */
  failed: number;
}

/** Rebuilds the automatic trips of these days from their jobs. `legs` are this phone's recordings. */
export async function rebuildMileageDays(
  ctx: MileageContext,
  days: readonly string[],
  legs: readonly RecordedLeg[] = [],
  { background = false, assertCurrent = () => {} }: RebuildOptions = {},
): Promise<RebuildResult> {
  assertCurrent();
  const today = businessToday(ctx.tz);
  const dates = [...new Set(days)]
    .filter((day) => isIsoDay(day) && day <= today)
    .sort()
    .slice(-MAX_REBUILD_DAYS);
  const result = { days: 0, written: 0, failed: 0 };
  if (!canManageMileage(ctx) || !ctx.settings || !dates.length) return result;

  const [jobs, stored, phone] = await Promise.all([
    fetchJobs(ctx, dates),
    fetchTrips(ctx, dates),
    readPhone(legs),
  ]);
  assertCurrent();
  const dayOfJob = Object.fromEntries(jobs.map(({ id, scheduled_date }) => [id, scheduled_date]));
  const visits = await loadVisits(Object.keys(dayOfJob), background, { dayOfJob, tz: ctx.tz });
  assertCurrent();

  const planWith = (trips: readonly MileageTrip[]): DriverDay[] =>
    dates.flatMap((date) => {
      const day = {
        ctx,
        today,
        date,
        jobs: jobs.filter(({ scheduled_date }) => scheduled_date === date),
        trips: trips.filter(({ trip_date }) => trip_date === date),
        visits,
        phone,
      };
      const drivers = background ? [ctx.userId] : driversOf(day);
      return drivers.map((driverId) => driverDay(day, driverId));
    });
  let driverDays = planWith(stored);
  const roads = knownRoads(driverDays);
  if (!background && (await lookUpRoads(driverDays, roads, assertCurrent)))
    // Meanwhile, the user may have added one of the drives by hand.
    driverDays = planWith(await fetchTrips(ctx, dates));

  result.days = dates.length;
  for (const day of driverDays) {
    assertCurrent();
    try {
      result.written += await writeDriverDay(ctx, day, roads, { background, assertCurrent });
    } catch {
      result.failed += 1;
    }
  }
  return result;
}

const fetchJobs = ({ businessId }: MileageContext, dates: readonly string[]) =>
  readAllPages(
    () =>
      getClient()
        .from('jobs')
        .select(DAY_JOB_SELECT)
        .match({ user_id: businessId, archived: false })
        .in('worked_on', dates)
        .order('id'),
    { ms: CALL_MS },
  );

const fetchTrips = ({ businessId }: MileageContext, dates: readonly string[]) =>
  readReportPages(() =>
    getClient()
      .from('mileage_trips')
      .select(TRIP_SELECT)
      .eq('user_id', businessId)
      .in('trip_date', dates)
      .order('trip_date')
      .order('id'),
  );

async function readPhone(legs: readonly RecordedLeg[]): Promise<PhoneRecord> {
  const [stops, gaps] = await Promise.all([readStops().catch(() => null), readLegEvidenceGaps()]);
  return { legs, stops, gaps };
}
