import type { Row } from '@/core/database';
import type { MapPoint } from '@/scheduling/mapPoint';

// The records of the mileage log, as its screens, its recorder and its data layer share them. The distances of trips
// are in miles in every country.

export type MileageTrip = Row<'mileage_trips'>;

export const TRIP_SELECT = `id, user_id, driver_id, vehicle_id, trip_date, leg_index, auto_key, from_kind, from_job_id,
  from_label, from_lat, from_lng, to_kind, to_job_id, to_label, to_lat, to_lng, started_at, ended_at, miles_recorded,
  miles_lookup, miles_counted, method, purpose, classification, missed_fence, recorded_flag, confirmed_at,
  confirmed_by, ever_confirmed_at, stale, kept_at, driver_name, lookup_source, lookup_fetched_at, lookup_data_date,
  source, edited, edit_history, created_at, updated_at`;

/** What a calendar needs to mark a trip's day. */
export const TRIP_MARK_SELECT = `id, trip_date, miles_counted, stale, classification, confirmed_at, ever_confirmed_at,
  source, edited, missed_fence, recorded_flag, method, vehicle_id, driver_id`;

export type TripClass = MileageTrip['classification'];

export type Vehicle = Row<'vehicles'>;

export const VEHICLE_SELECT =
  'id, user_id, name, plate, placed_in_service, is_default, ownership, archived, created_at, updated_at';

export type OdometerReading = Row<'vehicle_odometer_readings'>;

export const ODOMETER_SELECT =
  'id, user_id, vehicle_id, reading_date, reading, kind, photo_path, created_by, archived, created_at';

/** A business without this row has no automatic trips. */
export type MileageSettings = Row<'mileage_settings'>;

export const SETTINGS_SELECT =
  'user_id, home_office, answered_at, answered_by, started_on, created_at, updated_at';

/** What the tax office lets a business deduct for each mile */
export type MileageRate = Row<'mileage_rates'>;

interface Draft {
  /** Made once each time the form opens: it becomes the new row's id, so that saving again adds nothing twice. */
  id: string;
}

export interface TripDraft extends Draft {
  date: string;
  fromLabel: string;
  toLabel: string;
  purpose: string;
  miles: number;
  classification: TripClass;
  vehicleId: string | null;
  /** Null if the place's position is unknown. */
  fromPoint: MapPoint | null;
  toPoint: MapPoint | null;
  /** Absent when an automatic trip is edited: its time stays the same. */
  startedAt?: string | null;
}

/** `plate` and `placedInService` may be empty. */
export interface VehicleDraft extends Draft {
  name: string;
  plate: string;
  placedInService: string;
  ownership: Vehicle['ownership'];
}

export interface OdometerDraft extends Draft {
  vehicleId: string;
  date: string;
  reading: number;
  kind: 'year_start' | 'year_end';
  photoPath: string | null;
}

/** The signed-in member and their business. Load it again after a change of settings or vehicles. */
export interface MileageContext {
  businessId: string;
  userId: string;
  role: 'owner' | 'office' | 'crew';
  /** In capitals, or empty */
  country: string;
  tz: string;
  /** Where the owner's runs begin and end. */
  start: { point: MapPoint; label: string } | null;
  /** Null for crew, and until the business has settings */
  settings: MileageSettings | null;
  /** Without the archived vehicles. Both lists begin with the oldest, and are empty for crew. */
  vehicles: Vehicle[];
  allVehicles: Vehicle[];
  /** The country's rates. Empty if they can't be read: then the app's own apply. */
  rates: MileageRate[];
}
