import type { Row } from '../../src/core/database.ts';
import { people } from './people.ts';
import { aTrip } from './records.ts';

// The phone adds the mileage log up from its trips, and the database does so in `mileage_summary`. Both are tested
// with these cases, so that a business never sees two figures for one period.

interface MileageCase {
  country: 'AU' | 'US';
  /** The business's day on which they are added up. The period is all time. */
  today: string;
  trips: Row<'mileage_trips'>[];
  /** In miles and numbers of trips. What isn't named is 0. */
  totals: {
    business?: number;
    commuting?: number;
    personal?: number;
    needMiles?: number;
    heldBusiness?: number;
    pendingBusiness?: number;
    stale?: number;
  };
  /** The deduction, at the published rates */
  bands: { cents_per_mile: number; miles: number; cents: number }[];
  noRate?: number;
}

export const businessVehicle = '00000000-0000-4000-a000-000000000001';
export const crewsOwnCar = '00000000-0000-4000-a000-000000000002';

const confirmed_at = '2026-03-02T08:00:00+00:00';
const band = (cents_per_mile: number, miles: number, cents: number) => ({ cents_per_mile, miles, cents });

export const mileageCases: Record<string, MileageCase> = {
  'each drive has the rate of its day, and each rate is rounded by itself': {
    country: 'US',
    today: '2026-12-01',
    trips: [
      aTrip({ trip_date: '2026-07-01', miles_counted: 3.33 }),
      aTrip({ trip_date: '2026-06-30', miles_counted: 10 }),
    ],
    totals: { business: 13.33 },
    bands: [band(72.5, 10, 725), band(76, 3.33, 253)],
  },
  'no American rate holds beyond its calendar year': {
    country: 'US',
    today: '2028-01-01',
    trips: ['2024-12-31', '2025-01-01', '2025-12-31', '2026-01-01', '2027-01-01'].map((trip_date) =>
      aTrip({ trip_date }),
    ),
    totals: { business: 50 },
    bands: [band(70, 20, 1400), band(72.5, 10, 725)],
    noRate: 2,
  },
  'Australian rates change in July, and two years with the same one are added up together': {
    country: 'AU',
    today: '2028-01-01',
    trips: ['2024-06-30', '2025-06-30', '2025-07-01', '2026-07-01', '2027-06-30', '2027-07-01'].map(
      (trip_date) => aTrip({ trip_date, miles_counted: 6.21 }),
    ),
    totals: { business: 37.26 },
    bands: [band(141.62, 12.42, 1759), band(146.45, 12.42, 1819)],
    noRate: 2,
  },
  'a drive counts by itself after seven days': {
    country: 'AU',
    today: '2026-03-08',
    trips: [aTrip({ trip_date: '2026-03-01' }), aTrip({ trip_date: '2026-03-02' })],
    totals: { business: 20, pendingBusiness: 1 },
    bands: [band(141.62, 10, 1416)],
  },
  'what a member has added, confirmed or edited counts at once': {
    country: 'AU',
    today: '2026-03-08',
    trips: [
      aTrip({ trip_date: '2026-03-08', source: 'manual', method: 'manual', lookup_source: 'manual' }),
      aTrip({ trip_date: '2026-03-08', missed_fence: true, confirmed_at }),
      aTrip({ trip_date: '2026-03-08', missed_fence: true, edited: true }),
    ],
    totals: { business: 30 },
    bands: [band(141.62, 30, 4249)],
  },
  'what is doubtful waits for a look, however old it is': {
    country: 'AU',
    today: '2026-03-08',
    trips: [
      aTrip({ trip_date: '2025-08-01', missed_fence: true }),
      aTrip({ trip_date: '2025-08-01', method: 'recorded', recorded_flag: 'over' }),
      aTrip({ trip_date: '2025-08-01', ever_confirmed_at: confirmed_at }),
      // The road's length counts, whatever the phone recorded.
      aTrip({ trip_date: '2025-08-01', method: 'lookup', recorded_flag: 'under' }),
    ],
    totals: { business: 40, heldBusiness: 3 },
    bands: [band(141.62, 10, 1416)],
  },
  'other drives and those without a distance are no deduction, and outdated ones are left out': {
    country: 'AU',
    today: '2026-03-08',
    trips: [
      aTrip({ trip_date: '2025-08-01', classification: 'commuting', miles_counted: 2.5 }),
      aTrip({ trip_date: '2025-08-01', classification: 'personal', miles_counted: 1.25 }),
      aTrip({ trip_date: '2025-08-01', miles_counted: null }),
      aTrip({ trip_date: '2025-08-01', classification: 'commuting', miles_counted: null }),
      aTrip({ trip_date: '2025-08-01', stale: true, confirmed_at }),
      aTrip({ trip_date: '2025-08-01', stale: true, miles_counted: null }),
    ],
    totals: { commuting: 2.5, personal: 1.25, needMiles: 2, stale: 2 },
    bands: [],
  },
  "only the business's vehicles count, and without one the owner's own drives": {
    country: 'AU',
    today: '2026-03-08',
    trips: [
      aTrip({ trip_date: '2025-08-01', miles_counted: 1 }),
      aTrip({
        trip_date: '2025-08-01',
        miles_counted: 2,
        driver_id: people.crew.id,
        vehicle_id: businessVehicle,
      }),
      aTrip({ trip_date: '2025-08-01', miles_counted: 4, vehicle_id: crewsOwnCar }),
      aTrip({ trip_date: '2025-08-01', miles_counted: 8, driver_id: people.crew.id }),
      aTrip({ trip_date: '2025-08-01', miles_counted: 16, driver_id: null }),
    ],
    totals: { business: 3 },
    bands: [band(141.62, 3, 425)],
  },
};
