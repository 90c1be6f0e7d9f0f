import type { YearOdometer } from './odometer';
import type { MileageRate, MileageTrip } from './records';
import type { InLog } from './totals';
import type { DistanceUnit } from './units';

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
  unit?: DistanceUnit;
  /** Today in the business's zone */
  asOf?: string;
}

/** The words of the file, in the app's language */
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
  /** Five columns, like those of the readings */
  odometerHeader: readonly string[];
  odometerReadingsTitle?: string;
  odometerReadingsHeader?: readonly string[];
  rateSources: string;
  distances: (sources: string) => string;
}

/** The record of a tax year for the accountant */
export function mileageCsv(_input: MileageCsvInput, _texts: MileageCsvTexts): string {
  throw new Error('not built yet');
}
