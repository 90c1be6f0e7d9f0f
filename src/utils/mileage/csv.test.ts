import { expect, test } from 'vitest';
import { people } from '../../../tests/support/people.ts';
import { aTrip } from '../../../tests/support/records.ts';
import { mileageCsv, type MileageCsvInput, type MileageCsvTexts } from './csv';
import { yearOdometer } from './odometer';
import type { MileageTrip, OdometerReading } from './records';

const texts: MileageCsvTexts = {
  title: 'Mileage record 2026',
  notAdvice: 'A record, not tax advice.',
  header: [
    'Date',
    'From',
    'To',
    'Purpose',
    'Distance',
    'How',
    'Type',
    'Vehicle',
    'Driver',
    'Rate',
    'In',
    'Confirmed',
  ],
  methodLabel: (method) => method,
  classLabel: (tripClass) => tripClass,
  yes: 'Yes',
  no: 'No',
  totalsTitle: 'Totals',
  business: 'Business',
  commuting: 'Commuting',
  personal: 'Other',
  total: 'All',
  deduction: 'Deduction',
  staleNote: 'Stale',
  odometerTitle: 'Odometer',
  odometerHeader: ['Vehicle', 'Start', 'Reading', 'End', 'Reading'],
  odometerReadingsTitle: 'All readings',
  odometerReadingsHeader: ['Vehicle', 'Date', 'Reading', 'Kind', 'Photo'],
  rateSources: 'Rate sources',
  distances: (sources) => `Distances: ${sources}`,
};

const fileOf = (trips: Partial<MileageTrip>[], input: Partial<MileageCsvInput> = {}) =>
  mileageCsv(
    {
      year: 2026,
      trips: trips.map((trip, index) => aTrip({ id: `${index}`, purpose: 'Mowing', ...trip })),
      rates: ['2026-01-01', '2026-07-01'].map((from_date, index) => ({
        country: 'US',
        from_date,
        cents_per_mile: [72.5, 76][index]!,
        source_url: '',
      })),
      country: 'US',
      vehicleName: (id) => (id ? 'Ute' : ''),
      driverName: (_id, stored) => stored ?? '',
      inLog: ({ driver_id }) => driver_id !== 'sam',
      odometer: [],
      currencySymbol: '$',
      unit: 'mi',
      asOf: '2027-01-10',
      ...input,
    },
    texts,
  );

test('the whole file of a year', () => {
  const readings = [
    { reading_date: '2026-01-01', reading: 40210, kind: 'year_start', photo_path: 'ute.jpg' },
    { reading_date: '2026-12-31', reading: 52870.5, kind: 'year_end', photo_path: null },
  ].map((reading, index) => ({
    ...reading,
    id: `${index}`,
    user_id: 'pat',
    vehicle_id: 'ute',
    created_by: 'pat',
    archived: false,
    created_at: '2026-01-01',
  })) satisfies OdometerReading[];
  const pats = { driver_id: 'pat', driver_name: 'Pat', vehicle_id: 'ute', trip_date: '2026-03-02' };
  const trips: Partial<MileageTrip>[] = [
    {
      driver_id: 'sam',
      driver_name: 'Sam',
      trip_date: '2026-08-10',
      miles_counted: 5.25,
      lookup_source: 'manual',
    },
    {
      ...pats,
      miles_counted: 12.4,
      method: 'recorded',
      confirmed_at: '2026-03-03',
      to_label: 'Client A, 12 Oak St',
    },
    { ...pats, miles_counted: 12.4, classification: 'commuting', lookup_source: 'ors' },
    { ...pats, miles_counted: null },
    { ...pats, stale: true },
    { trip_date: '2027-01-01' },
  ];
  expect(fileOf(trips, { odometer: yearOdometer(readings, 2026, 'US', '2027-01-10') }))
    .toMatchInlineSnapshot(`
    "Mileage record 2026
    "A record, not tax advice."

    Date,From,To,Purpose,Distance,How,Type,Vehicle,Driver,Rate,In,Confirmed
    2026-03-02,"Ben Moss, 2 Back Lane","Client A, 12 Oak St",Mowing,12.40,recorded,business,Ute,Pat,72.5,Yes,Yes
    2026-03-02,"Ben Moss, 2 Back Lane","Ada Fern, 1 High Street",Mowing,12.40,lookup,commuting,Ute,Pat,72.5,No,No
    2026-03-02,"Ben Moss, 2 Back Lane","Ada Fern, 1 High Street",Mowing,,lookup,business,Ute,Pat,72.5,No,No
    2026-03-02,"Ben Moss, 2 Back Lane","Ada Fern, 1 High Street",Mowing,10.00,lookup,business,Ute,Pat,72.5,No,No
    2026-08-10,"Ben Moss, 2 Back Lane","Ada Fern, 1 High Street",Mowing,5.25,lookup,business,,Sam,76,No,No

    Totals
    Business,12.40
    Commuting,12.40
    Other,0.00
    All,24.80
    Deduction,12.40,72.5¢/mi,$8.99
    Deduction,12.40,72.5¢/mi,$8.99
    Stale,1

    Odometer
    Vehicle,Start,Reading,End,Reading
    Ute,2026-01-01,40210,2026-12-31,52870.5

    All readings
    Vehicle,Date,Reading,Kind,Photo
    Ute,2026-01-01,40210,year_start,Yes
    Ute,2026-12-31,52870.5,year_end,No

    Rate sources
    "Distances: © OpenStreetMap contributors, routed by Geoapify; © OpenStreetMap contributors, routed by openrouteservice (HeiGIT)""
  `);
});

test('a day’s drives are in the order in which each driver drove them', () => {
  const later = { started_at: '2026-03-02T16:00:00Z', leg_index: 1, to_label: 'Home' };
  const byHand = { source: 'manual', started_at: '2026-03-02T15:00:00Z', leg_index: null } as const;
  const crews = [0, 1].map((leg_index) => ({
    driver_id: people.crew.id,
    leg_index,
    to_label: `Crew ${leg_index}`,
  }));
  const trips = [later, { ...byHand, to_label: 'Dump' }, { leg_index: 0, to_label: 'Ada' }, ...crews];
  const lines = fileOf(trips.map((trip) => ({ ...trip, trip_date: '2026-03-02' }))).split('\n');
  const places = lines.slice(4, 9).map((line) => line.split(/"?,"?/)[3]);
  expect(places).toEqual(['Ada', 'Dump', 'Home', 'Crew 0', 'Crew 1']);
});

test('in kilometres, and never a formula', () => {
  const au = { year: 2025, country: 'AU', unit: 'km' as const, rates: [], asOf: '2026-07-10' };
  const drive = {
    from_label: '=HYPERLINK("x")',
    to_label: '-1+1',
    purpose: '\t@SUM(A1)',
    driver_name: '+61',
  };
  const lines = fileOf(
    [{ ...drive, trip_date: '2025-07-01', miles_counted: 10 }, { trip_date: '2026-07-01' }],
    au,
  ).split('\n');
  expect(lines.slice(4, 6)).toEqual([
    `2025-07-01,"'=HYPERLINK(""x"")",'-1+1,'\t@SUM(A1),16.09,lookup,business,,'+61,88,Yes,No`,
    '',
  ]);
  expect(lines).toContain('Deduction,16.09,88¢/km,$14.16');
  expect(lines.slice(-5, -2)).toEqual(['Odometer', 'Vehicle,Start,Reading,End,Reading', '']);
  expect(lines.at(-2)).toMatch(/^Rate sources,https:/);
});
