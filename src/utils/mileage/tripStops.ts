import type { MileageTrip } from './records';

/** A pause of ten minutes or more on a drive. It stays on the phone. */
export interface PhoneStop {
  date: string;
  lat: number;
  lng: number;
  startedAt: string;
  endedAt: string;
  /** Absent until somebody says what it was for. "trip": a trip was added for it by hand. */
  purpose?: 'trip' | 'job' | 'supplies' | 'personal';
  label?: string | null;
  jobId?: string | null;
}

type Driven = Pick<MileageTrip, 'trip_date' | 'started_at' | 'ended_at'>;

/** Whether the stop was made on that trip. A trip without times holds all stops of its day. */
const tripHolds = ({ trip_date, started_at, ended_at }: Driven, stop: PhoneStop): boolean =>
  trip_date === stop.date &&
  (!started_at || Date.parse(started_at) <= Date.parse(stop.startedAt)) &&
  (!ended_at || Date.parse(ended_at) >= Date.parse(stop.endedAt));

export const stopsInTrip = (trip: Driven, stops: readonly PhoneStop[]): PhoneStop[] =>
  stops.filter((stop) => tripHolds(trip, stop));
