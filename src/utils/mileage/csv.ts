import { fromCents, twoDecimals } from '@/core/money';
import { textCell } from '@/core/spreadsheet';
import type { YearOdometer } from './odometer';
import { mileageTaxYear, rateLabel } from './rates';
import type { MileageRate, MileageTrip, OdometerReading } from './records';
import { attributionsFor } from './summary';
import { deductionLine, type InLog, mileageTotals, type PricedTrip, priceTrips } from './totals';
import { groupByDate, orderDay } from './tripLists';
import { type DistanceUnit, milesToUnit, rateInUnit } from './units';

export interface MileageCsvInput {
  /** The tax year, by the calendar year in which it begins */
  year: number;
  trips: readonly MileageTrip[];
  rates: readonly MileageRate[];
  country: string;
  vehicleName: (vehicleId: string | null) => string;
  driverName: (driverId: string | null, storedName: string | null) => string;
  inLog: InLog;
  odometer: readonly YearOdometer[];
  currencySymbol: string;
  unit: DistanceUnit;
  /** Today in the business's zone */
  asOf: string;
}

export interface MileageCsvTexts {
  title: string;
  notAdvice: string;
  /** The twelve columns of a trip */
  header: readonly string[];
  methodLabel: (method: string) => string;
  classLabel: (tripClass: string) => string;
  yes: string;
  no: string;
  totalsTitle: string;
  business: string;
  commuting: string;
  personal: string;
  total: string;
  deduction: string;
  staleNote: string;
  odometerTitle: string;
  /** Five columns, like `odometerReadingsHeader` */
  odometerHeader: readonly string[];
  odometerReadingsTitle: string;
  odometerReadingsHeader: readonly string[];
  rateSources: string;
  distances: (sources: string) => string;
}

type Cell = string | number | null | undefined;

/** The record of a tax year for the accountant */
export function mileageCsv(input: MileageCsvInput, texts: MileageCsvTexts): string {
  const { rates, country, inLog, asOf } = input;
  const { start, end } = mileageTaxYear(country, input.year);
  const ofYear = input.trips.filter(({ trip_date }) => start <= trip_date && trip_date <= end);
  const trips = groupByDate(ofYear)
    .reverse()
    .flatMap(([, ofDay]) => driverByDriver(ofDay));
  const priced = priceTrips(trips, rates, country, inLog, asOf);
  const sources = new Set(priced.flatMap(({ rate }) => rate?.source_url || []));
  const credits = attributionsFor(trips.map(({ lookup_source }) => lookup_source));
  const rows: Cell[][] = [
    [texts.title],
    [texts.notAdvice],
    [],
    [...texts.header],
    ...priced.map((trip) => tripCells(trip, input, texts)),
    [],
    ...totalsRows(trips, input, texts),
    [],
    ...odometerRows(input, texts),
    [],
    [texts.rateSources, ...sources],
    ...(credits.length ? [[texts.distances(credits.join('; '))]] : []),
  ];
  return rows.map((cells) => cells.map((cell) => textCell(String(cell ?? ''))).join()).join('\n');
}

const driverByDriver = (ofDay: readonly MileageTrip[]): MileageTrip[] =>
  [...new Set(ofDay.map(({ driver_id }) => driver_id))].flatMap((driver) =>
    orderDay(ofDay.filter(({ driver_id }) => driver_id === driver)),
  );

const distanceCell = (miles: number, unit: DistanceUnit): string => milesToUnit(miles, unit).toFixed(2);

const tripCells = (
  { trip, miles, rate, counts }: PricedTrip<MileageTrip>,
  { vehicleName, driverName, unit }: MileageCsvInput,
  texts: MileageCsvTexts,
): Cell[] => [
  trip.trip_date,
  trip.from_label,
  trip.to_label,
  trip.purpose,
  miles === null ? null : distanceCell(miles, unit),
  texts.methodLabel(trip.method),
  texts.classLabel(trip.classification),
  vehicleName(trip.vehicle_id),
  driverName(trip.driver_id, trip.driver_name),
  rate && rateInUnit(rate.cents_per_mile, unit),
  counts ? texts.yes : texts.no,
  trip.confirmed_at ? texts.yes : texts.no,
];

function totalsRows(
  trips: readonly MileageTrip[],
  { year, country, rates, inLog, asOf, unit, currencySymbol }: MileageCsvInput,
  texts: MileageCsvTexts,
): Cell[][] {
  const { start, end } = mileageTaxYear(country, year);
  const totals = mileageTotals(trips, inLog, asOf);
  const line = deductionLine(trips, rates, country, start, end, inLog, asOf);
  const deduction = (miles: number, centsPerMile: readonly number[], cents: number): Cell[] => [
    texts.deduction,
    distanceCell(miles, unit),
    rateLabel(centsPerMile, unit),
    currencySymbol + twoDecimals(fromCents(cents)),
  ];
  return [
    [texts.totalsTitle],
    ...(['business', 'commuting', 'personal', 'total'] as const).map((kind) => [
      texts[kind],
      distanceCell(totals[kind], unit),
    ]),
    ...line.bands.map(({ miles, cents_per_mile, cents }) => deduction(miles, [cents_per_mile], cents)),
    deduction(line.miles, line.rates, line.cents),
    ...(totals.stale ? [[texts.staleNote, totals.stale]] : []),
  ];
}

function odometerRows({ odometer, vehicleName }: MileageCsvInput, texts: MileageCsvTexts): Cell[][] {
  const dated = (reading: OdometerReading | null) => [reading?.reading_date, reading?.reading];
  const readings = odometer.flatMap((vehicle) =>
    vehicle.readings.map((reading) => [
      vehicleName(vehicle.vehicleId),
      ...dated(reading),
      reading.kind,
      reading.photo_path ? texts.yes : texts.no,
    ]),
  );
  return [
    [texts.odometerTitle],
    [...texts.odometerHeader],
    ...odometer.map(({ vehicleId, start, end }) => [vehicleName(vehicleId), ...dated(start), ...dated(end)]),
    ...(readings.length
      ? [[], [texts.odometerReadingsTitle], [...texts.odometerReadingsHeader], ...readings]
      : []),
  ];
}
