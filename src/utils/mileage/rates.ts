import { z } from 'zod';
import { isIsoDay } from '@/core/businessDay';
import type { MileageRate } from './records';
import { type DistanceUnit, rateInUnit, readDecimal } from './units';

// What the tax offices let a business deduct for each mile, and the tax years for which they publish it.

const US_RATES = 'https://www.irs.gov/tax-professionals/standard-mileage-rates';
const AU_RATES =
  'https://www.ato.gov.au/businesses-and-organisations/income-deductions-and-concessions/' +
  'income-and-deductions-for-business/deductions/deductions-for-motor-vehicle-expenses/cents-per-kilometre-method';

/**
 * Used while the backend gives no rates for a country. Its table `mileage_rates` was created with the same rates, and
 * newer rates are only added to that table.
 */
export const BUNDLED_MILEAGE_RATES: readonly MileageRate[] = [
  {
    country: 'US',
    from_date: '2025-01-01',
    cents_per_mile: 70,
    source_url: 'https://www.irs.gov/publications/p463',
  },
  { country: 'US', from_date: '2026-01-01', cents_per_mile: 72.5, source_url: US_RATES },
  { country: 'US', from_date: '2026-07-01', cents_per_mile: 76, source_url: US_RATES },
  ...[
    { from_date: '2024-07-01', cents_per_mile: 141.62, centsPerKm: 88 },
    { from_date: '2025-07-01', cents_per_mile: 141.62, centsPerKm: 88 },
    { from_date: '2026-07-01', cents_per_mile: 146.45, centsPerKm: 91 },
  ].map(({ centsPerKm, ...rate }) => ({
    ...rate,
    country: 'AU',
    source_url: `${AU_RATES}#${centsPerKm}-cents-per-km-x-1.609344`,
  })),
];

const RateRow = z.object({
  country: z.string(),
  from_date: z.string().regex(/^\d{4}-\d{2}-\d{2}$/),
  cents_per_mile: z.preprocess(readDecimal, z.number().positive()),
  source_url: z.string().catch(''),
});

export const normaliseRates = (rows?: readonly unknown[] | null): MileageRate[] =>
  (rows ?? []).flatMap((row) => RateRow.safeParse(row).data ?? []);

export function effectiveRates(rates: readonly MileageRate[], country: string): MileageRate[] {
  const ofCountry = (rate: MileageRate) => rate.country === country;
  return rates.some(ofCountry) ? rates.filter(ofCountry) : BUNDLED_MILEAGE_RATES.filter(ofCountry);
}

/** The rate of a day. No rate holds beyond its tax year, so a new year has none until one is published. */
export function rateForDate(
  rates: readonly MileageRate[],
  country: string,
  date: string,
): MileageRate | null {
  let latest: MileageRate | null = null;
  for (const rate of rates) {
    const isInForce =
      rate.country === country &&
      rate.from_date <= date &&
      taxYearOf(country, rate.from_date) === taxYearOf(country, date);
    if (isInForce && (!latest || rate.from_date > latest.from_date)) latest = rate;
  }
  return latest;
}

/** The calendar year in which the day's tax year begins: in July in Australia, else in January */
function taxYearOf(country: string, date: string): number {
  const year = Number(date.slice(0, 4));
  return country === 'AU' && date.slice(5, 7) < '07' ? year - 1 : year;
}

export function currentMileageTaxYear(country: string, date: string): number {
  if (!isIsoDay(date)) throw new Error('mileage_invalid_date');
  return taxYearOf(country, date);
}

export interface MileageTaxYearRange {
  start: string;
  /** Its last day */
  end: string;
  /** "2025", or "2025/26" */
  label: string;
}

/** The tax year that begins in a calendar year */
export function mileageTaxYear(country: string, year: number): MileageTaxYearRange {
  if (!Number.isInteger(year) || year < 1900 || year > 9998) throw new Error('mileage_invalid_year');
  if (country !== 'AU') return { start: `${year}-01-01`, end: `${year}-12-31`, label: String(year) };
  const next = String(year + 1);
  return { start: `${year}-07-01`, end: `${next}-06-30`, label: `${year}/${next.slice(2)}` };
}

/** "70¢/mi / 72.5¢/mi" for rates in cents per mile */
export const rateLabel = (rates: readonly number[], unit: DistanceUnit = 'mi'): string =>
  rates
    .map((cents) => rateInUnit(cents, unit))
    .map((rate) => `${Number.isInteger(rate) ? rate : rate.toFixed(1)}¢/${unit}`)
    .join(' / ');
