import { shareCsv } from '@/core/shareCsv';
import { loadTeamDirectory } from '@/crew/teamDirectory';
import { t, tInEnglish } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { mileageCsv, type MileageCsvTexts } from '@/utils/mileage/csv';
import { yearOdometer } from '@/utils/mileage/odometer';
import { loadOdometer } from '@/utils/mileage/odometerData';
import { mileageTaxYear } from '@/utils/mileage/rates';
import type { MileageContext, OdometerReading, Vehicle } from '@/utils/mileage/records';
import type { MileageSummary } from '@/utils/mileage/summary';
import { businessLogRule, businessToday } from '@/utils/mileage/totals';
import { loadMileageSummary, loadYearTrips } from '@/utils/mileage/tripData';
import { distanceUnit, usesKm } from '@/utils/mileage/units';
import { loadAllVehicles, ownershipMap } from '@/utils/mileage/vehicleData';
import { classLabel, methodLabel } from '../format';

/** A tax year of the log, named by the calendar year in which it begins */
export interface YearReport {
  /** Null when the backend couldn't add the year up */
  summary: MileageSummary | null;
  odometer: OdometerReading[];
  /** Also the removed ones */
  vehicles: Vehicle[];
}

export async function loadYearReport(ctx: MileageContext, year: number): Promise<YearReport> {
  const { start, end } = mileageTaxYear(ctx.country, year);
  const [summary, odometer, vehicles] = await Promise.all([
    loadMileageSummary(start, end),
    loadOdometer(ctx, year),
    loadAllVehicles(ctx),
  ]);
  return { summary, odometer, vehicles };
}

/** Hands the year's trips on as a table for the accountant. */
export async function exportYear(
  ctx: MileageContext,
  year: number,
  { odometer, vehicles }: YearReport,
): Promise<void> {
  const { businessId, country, rates, tz } = ctx;
  const [trips, team] = await Promise.all([
    loadYearTrips(ctx, year),
    // Each trip also holds its driver's name.
    loadTeamDirectory(businessId).catch(() => []),
  ]);
  const vehicleNames = new Map(vehicles.map(({ id, name }) => [id, name]));
  const memberNames = new Map(team.map(({ user_id, display_name }) => [user_id, display_name]));
  const { label } = mileageTaxYear(country, year);
  const today = businessToday(tz);
  const table = mileageCsv(
    {
      year,
      trips,
      rates,
      country,
      vehicleName: (id) => (id && vehicleNames.get(id)) || '',
      driverName: (id, stored) => (id && memberNames.get(id)) || stored || '',
      inLog: businessLogRule(businessId, ownershipMap(vehicles)),
      odometer: yearOdometer(odometer, year, country, today),
      currencySymbol: getCurrencySymbol(country),
      unit: distanceUnit(country),
      asOf: today,
    },
    csvTexts(label, usesKm(country)),
  );
  const outcome = await shareCsv(`Tavrel-mileage-${label.replace('/', '-')}.csv`, table);
  if (outcome === 'unavailable') throw new Error('mileage_share_unavailable');
}

/** The names of a year's totals, in the unit of the business's country */
export const totalsTexts = (inKm: boolean, say = t) => ({
  business: say(inKm ? 'mileage.totalsBusinessKm' : 'mileage.totalsBusiness'),
  commuting: say(inKm ? 'mileage.totalsCommutingKm' : 'mileage.totalsCommuting'),
  personal: say(inKm ? 'mileage.totalsPersonalKm' : 'mileage.totalsPersonal'),
  total: say(inKm ? 'mileage.totalsAllKm' : 'mileage.totalsAll'),
});

/** In English whatever the app's language, as the accountant of a business in these countries reads it. */
const csvTexts = (year: string, inKm: boolean): MileageCsvTexts => ({
  title: tInEnglish('mileage.csvTitle', { year }),
  notAdvice: tInEnglish('mileage.notAdvice'),
  header: [
    tInEnglish('mileage.csvDate'),
    tInEnglish('mileage.csvFrom'),
    tInEnglish('mileage.csvTo'),
    tInEnglish('mileage.csvPurpose'),
    tInEnglish(inKm ? 'mileage.csvKm' : 'mileage.csvMiles'),
    tInEnglish('mileage.csvMethod'),
    tInEnglish('mileage.csvType'),
    tInEnglish('mileage.csvVehicle'),
    tInEnglish('mileage.csvDriver'),
    tInEnglish(inKm ? 'mileage.csvRateKm' : 'mileage.csvRate'),
    tInEnglish('mileage.csvInDeduction'),
    tInEnglish('mileage.csvConfirmed'),
  ],
  methodLabel: (method) => methodLabel(method, tInEnglish),
  classLabel: (tripClass) => classLabel(tripClass, tInEnglish),
  yes: tInEnglish('common.yes'),
  no: tInEnglish('common.no'),
  totalsTitle: tInEnglish(inKm ? 'mileage.csvTotalsKm' : 'mileage.csvTotals'),
  ...totalsTexts(inKm, tInEnglish),
  deduction: tInEnglish('mileage.csvDeduction'),
  staleNote: tInEnglish('mileage.csvStaleNote'),
  odometerTitle: tInEnglish('mileage.odometer'),
  odometerHeader: [
    tInEnglish('mileage.csvVehicle'),
    tInEnglish('mileage.csvStartDate'),
    tInEnglish('mileage.csvStartReading'),
    tInEnglish('mileage.csvEndDate'),
    tInEnglish('mileage.csvEndReading'),
  ],
  odometerReadingsTitle: tInEnglish('mileage.odometerAllRecords'),
  odometerReadingsHeader: [
    tInEnglish('mileage.csvVehicle'),
    tInEnglish('mileage.odometerDate'),
    tInEnglish('mileage.odometerReading'),
    tInEnglish('mileage.csvReadingKind'),
    tInEnglish('mileage.csvPhotoRecorded'),
  ],
  rateSources: tInEnglish('mileage.csvRateSources'),
  distances: (sources) => tInEnglish('mileage.distancesAttribution', { sources }),
});
