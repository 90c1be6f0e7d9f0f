import type { Row } from '@/core/database';
import { type Embedded, embeddedRow } from '@/core/embedded';
import { fill } from '../../../supabase/functions/_shared/sentences';
import { inEveryLanguage, t } from '@/i18n/messages';
import type { MapPoint } from '@/scheduling/mapPoint';
import {
  type DayJob,
  type DayPlanInput,
  type PlannedLeg,
  planDayLegs,
  type RecordedLeg,
  unresolvedStops,
  visitsWithJobStamps,
  workedJobs,
} from './dayPlan';
import { shortened, unplannedTrips } from './dayWrites';
import type { LegEvidenceGaps } from './legEvidence';
import type { LegEvidence, PricingStop } from './countedMiles';
import type { MileageContext, MileageTrip } from './records';
import type { PhoneStop } from './tripStops';
import type { WorkerVisits } from './workerVisits';

// What a rebuild knows of one driver's day: the drives that it should have, and what this phone noticed of them.

export const DAY_JOB_SELECT = `id, status, sort_order, created_at, scheduled_date:worked_on, scheduled_time:start_time,
  duration_minutes, property_id, lat, lng, location_address, service_type, assigned_to, started_at, completed_at,
  clients(name, lat, lng)`;

type DayJobRow = Pick<
  Row<'jobs'>,
  | 'id'
  | 'status'
  | 'sort_order'
  | 'created_at'
  | 'scheduled_date'
  | 'duration_minutes'
  | 'property_id'
  | 'lat'
  | 'lng'
  | 'location_address'
  | 'service_type'
  | 'assigned_to'
  | 'started_at'
  | 'completed_at'
> & {
  scheduled_time: string | null;
  clients: Embedded<Pick<Row<'clients'>, 'name' | 'lat' | 'lng'>>;
};

/** What this phone noticed of its user's drives */
export interface PhoneRecord {
  legs: readonly RecordedLeg[];
  /** Null when they can't be read */
  stops: readonly PhoneStop[] | null;
  gaps: LegEvidenceGaps;
}

export interface DriverDay {
  date: string;
  driverId: string;
  /** Whether the driver is the owner, whose run begins and ends at the start place */
  isOwner: boolean;
  legs: PlannedLeg[];
  /** The driver's trips of the day, those added by hand too */
  trips: MileageTrip[];
  recorded: readonly RecordedLeg[];
  /** The stops that were made neither at a job nor at the start place */
  stops: PricingStop[];
  evidence: LegEvidence;
  unplanned: ReturnType<typeof unplannedTrips>;
  /** Another phone may know more of the drives than this one. */
  keepRecorderRows: boolean;
  /** Today */
  asOf: string;
}

/** `trips` are the day's stored trips. */
function toDayJob(job: DayJobRow, trips: readonly MileageTrip[]): DayJob {
  const client = embeddedRow(job.clients);
  const name = client?.name.trim() || t('mileage.noClient');
  const address = job.location_address?.trim();
  // With `property_id`, the job is at another address than the client's own.
  const places = job.property_id ? [job] : [job, client];
  const place = places.find((each) => each && each.lat !== null && each.lng !== null);
  return {
    id: job.id,
    status: job.status,
    sort_order: job.sort_order,
    created_at: job.created_at,
    scheduled_time: job.scheduled_time,
    duration_minutes: job.duration_minutes,
    lat: place?.lat ?? null,
    lng: place?.lng ?? null,
    label: address ? `${name}, ${address}` : name,
    purpose: purposeOf(job.service_type?.trim(), name, trips),
  };
}

/**
 * A member with another language may have built the day's trips. Their wording stays, or the two phones would rewrite
 * each other's trips again and again.
 */
function purposeOf(service: string | undefined, name: string, trips: readonly MileageTrip[]): string {
  const services = service ? [service] : inEveryLanguage('mileage.jobVisit');
  const wordings = inEveryLanguage('mileage.purposeJob').flatMap((text) =>
    services.map((each) => fill(text, { service: each, name })),
  );
  const stored = wordings.find((wording) => trips.some(({ purpose }) => purpose === shortened(wording)));
  return stored ?? t('mileage.purposeJob', { service: service || t('mileage.jobVisit'), name });
}

interface DayInput {
  ctx: MileageContext;
  today: string;
  date: string;
  /** The jobs and trips of all drivers */
  jobs: readonly DayJobRow[];
  trips: readonly MileageTrip[];
  visits: WorkerVisits;
  phone: PhoneRecord;
}

/** A job that is assigned to nobody is the owner's, whose id is the business's. */
const driverOf = (job: DayJobRow, { businessId }: MileageContext): string => job.assigned_to || businessId;

/** Everybody who has jobs or automatic trips on the day */
export function driversOf({ ctx, jobs, trips }: DayInput): string[] {
  const ofTrips = trips.flatMap(({ source, driver_id }) => (source === 'auto' && driver_id) || []);
  return [...new Set([...jobs.map((job) => driverOf(job, ctx)), ...ofTrips])];
}

export function driverDay(input: DayInput, driverId: string): DriverDay {
  const { ctx, today, date } = input;
  const isOwner = driverId === ctx.businessId;
  const start = isOwner ? ctx.start : null;
  const rows = input.jobs.filter((job) => driverOf(job, ctx) === driverId);
  const jobs = rows.map((job) => toDayJob(job, input.trips));
  const visits = visitsWithJobStamps(input.visits[driverId] ?? {}, rows, { date, tz: ctx.tz });
  const legs = planDayLegs({
    driverId,
    date,
    tz: ctx.tz,
    start,
    useStart: isOwner,
    jobs,
    visits,
    homeOffice: ctx.settings?.home_office ?? null,
    dayOver: date < today,
  });
  const trips = input.trips.filter(({ driver_id }) => driver_id === driverId);
  const noticed = driverId === ctx.userId ? noticedOn(input, { jobs, visits }, start?.point ?? null) : null;
  const keepRecorderRows = !noticed?.isWitness;
  const jobIds = new Set(input.jobs.map(({ id }) => id));
  return {
    date,
    driverId,
    isOwner,
    legs,
    trips,
    unplanned: unplannedTrips(trips, { legs, jobIds, keepRecorderRows, asOf: today }),
    keepRecorderRows,
    asOf: today,
    recorded: noticed?.recorded ?? [],
    stops: noticed?.stops ?? [],
    evidence: noticed?.evidence ?? { known: true, stops: [] },
  };
}

function noticedOn(
  { date, phone }: DayInput,
  { jobs, visits }: Pick<DayPlanInput, 'jobs' | 'visits'>,
  start: MapPoint | null,
) {
  const stops = (phone.stops ?? []).filter((stop) => stop.date === date);
  const known = !!phone.stops && !phone.gaps.all && !phone.gaps.days.has(date);
  const arrivals = placesOf(jobs).flatMap(({ id, ...point }) => {
    const visit = visits[id];
    return visit ? { ...point, date, at: visit.arrivedAt } : [];
  });
  const elsewhere = unresolvedStops(
    stops.filter(({ purpose }) => purpose !== 'job'),
    { [date]: placesOf(workedJobs({ jobs, visits })) },
    start,
    arrivals,
  );
  return {
    recorded: phone.legs,
    stops: elsewhere.map(({ startedAt, endedAt, purpose }) => ({
      startedAt,
      endedAt,
      purpose: purpose === 'supplies' || purpose === 'personal' ? purpose : null,
    })),
    evidence: { known, stops },
    /** False only if this phone certainly has no recordings of the day */
    isWitness: !known || stops.length > 0 || phone.legs.some((leg) => leg.date === date),
  };
}

const placesOf = (jobs: readonly DayJob[]) =>
  jobs.flatMap(({ id, lat, lng }) => (lat === null || lng === null ? [] : { id, lat, lng }));
