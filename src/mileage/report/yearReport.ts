import { shareCsv } from '@/core/shareCsv';
import { loadTeamDirectory } from '@/core/teamDirectory';
import { inEnglish, t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { mileageCsv, type MileageCsvInput, type MileageCsvTexts } from '@/utils/mileage/csv';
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

/** The log's figures for a tax year */
export interface YearReport {
  /** Null when the backend couldn't add the year up */
  summary: MileageSummary | null;
  odometer: OdometerReading[];
  /** Includes removed vehicles */
  vehicles: Vehicle[];
}

/** `year` is the calendar year in which the tax year begins. */
export async function loadYearReport(ctx: MileageContext, year: number): Promise<YearReport> {
  const { start, end } = mileageTaxYear(ctx.country, year);
  const [summary, odometer, vehicles] = await Promise.all([
    loadMileageSummary(start, end),
    loadOdometer(ctx, year),
    loadAllVehicles(ctx),
  ]);
  return { summary, odometer, vehicles };
}

/** Shares the year's trips as a table for the accountant. */
export async function exportYear(
  ctx: MileageContext,
  year: number,
  { odometer, vehicles }: YearReport,
): Promise<void> {
  const { businessId, country, rates, tz } = ctx;
  const [trips, team] = await Promise.all([
    loadYearTrips(ctx, year),
    // Without the directory, the names stored in the trips are used.
    loadTeamDirectory(businessId).catch(() => []),
  ]);
  const vehicleNames = new Map(vehicles.map(({ id, name }) => [id, name]));
  const memberNames = new Map(team.map(({ user_id, display_name }) => [user_id, display_name]));
  const { label } = mileageTaxYear(country, year);
  const today = businessToday(tz);
  const input: MileageCsvInput = {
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
  };
  const table = inEnglish(() => mileageCsv(input, csvTexts(label, usesKm(country))));
  const outcome = await shareCsv(`Tavrel-mileage-${label.replace('/', '-')}.csv`, table);
  if (outcome === 'unavailable') throw new Error('mileage_share_unavailable');
}

/** The names of a year's totals, in the unit of the business's country */
export const totalsTexts = (inKm: boolean) => ({
  business: t(inKm ? 'mileage.totalsBusinessKm' : 'mileage.totalsBusiness'),
  commuting: t(inKm ? 'mileage.totalsCommutingKm' : 'mileage.totalsCommuting'),
  personal: t(inKm ? 'mileage.totalsPersonalKm' : 'mileage.totalsPersonal'),
  total: t(inKm ? 'mileage.totalsAllKm' : 'mileage.totalsAll'),
});

const csvTexts = (year: string, inKm: boolean): MileageCsvTexts => ({
  title: t('mileage.csvTitle', { year }),
  notAdvice: t('mileage.notAdvice'),
  header: [
    t('mileage.csvDate'),
    t('mileage.csvFrom'),
    t('mileage.csvTo'),
    t('mileage.csvPurpose'),
    t(inKm ? 'mileage.csvKm' : 'mileage.csvMiles'),
    t('mileage.csvMethod'),
    t('mileage.csvType'),
    t('mileage.csvVehicle'),
    t('mileage.csvDriver'),
    t(inKm ? 'mileage.csvRateKm' : 'mileage.csvRate'),
    t('mileage.csvInDeduction'),
    t('mileage.csvConfirmed'),
  ],
  methodLabel,
  classLabel,
  yes: t('common.yes'),
  no: t('common.no'),
  totalsTitle: t(inKm ? 'mileage.csvTotalsKm' : 'mileage.csvTotals'),
  ...totalsTexts(inKm),
  deduction: t('mileage.csvDeduction'),
  staleNote: t('mileage.csvStaleNote'),
  odometerTitle: t('mileage.odometer'),
  odometerHeader: [
    t('mileage.csvVehicle'),
    t('mileage.csvStartDate'),
    t('mileage.csvStartReading'),
    t('mileage.csvEndDate'),
    t('mileage.csvEndReading'),
  ],
  odometerReadingsTitle: t('mileage.odometerAllRecords'),
  odometerReadingsHeader: [
    t('mileage.csvVehicle'),
    t('mileage.odometerDate'),
    t('mileage.odometerReading'),
    t('mileage.csvReadingKind'),
    t('mileage.csvPhotoRecorded'),
  ],
  rateSources: t('mileage.csvRateSources'),
  distances: (sources) => t('mileage.distancesAttribution', { sources }),
});
