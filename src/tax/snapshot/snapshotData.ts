import { toDateKey } from '@/core/businessDay';
import { messageOf } from '@/core/net';
import { shareCsv } from '@/core/shareCsv';
import { columnCountOf } from '@/core/spreadsheet';
import { inEnglish, t } from '@/i18n/messages';
import { generateIncomeCSV, getCSVFilename, withSource } from '../csv';
import { fetchReportProfile, loadTaxReport } from '../loader';
import { getCurrentQuarter } from '../periods';
import { appendReportCsvWarning } from '../pnl/ledgerWarning';
import type { ReportProfile, TaxReport } from '../types';
import { rangeOfPeriod, type SnapshotPeriod } from './snapshotPeriods';

export interface Snapshot {
  businessId: string;
  profile: ReportProfile;
  period: SnapshotPeriod;
  /** The first and last day; null for all time. */
  startKey: string | null;
  endKey: string | null;
  report: TaxReport;
}

/** The report of the chosen period, or of the current quarter. Null if `isCurrent` has returned false. */
export async function loadSnapshot(
  businessId: string,
  chosen: SnapshotPeriod | undefined,
  isCurrent: () => boolean,
): Promise<Snapshot | null> {
  const profile = await fetchReportProfile(businessId);
  const { fyStartMonth } = profile.cfg;
  const period = chosen ?? getCurrentQuarter(fyStartMonth);
  const { start, end } = rangeOfPeriod(period, fyStartMonth);
  const days = { startKey: start && toDateKey(start), endKey: end && toDateKey(end) };
  const report = await loadTaxReport({ businessId, profile, ...days, includeCrew: true, isCurrent });
  if (!report) return null;
  const { isRegistered } = report;
  return { businessId, profile: { ...profile, isRegistered }, period, ...days, report };
}

/** Shares the period's income as a file. Returns an error message, or an empty text. */
export async function exportIncome({ profile, report, startKey, endKey }: Snapshot): Promise<string> {
  const { businessName, isRegistered, country, customTaxRate } = profile;
  const source = { businessName, startKey, endKey };
  const rows = [...report.income.jobRows, ...report.income.virtualRows];
  try {
    const csv = inEnglish(() =>
      withSource(generateIncomeCSV(rows, isRegistered, country, customTaxRate), source, country),
    );
    const text = report.ledgerUnavailable
      ? appendReportCsvWarning(csv, columnCountOf(csv), report.periodHasRefunds)
      : csv;
    const outcome = await shareCsv(getCSVFilename(source), text);
    return outcome === 'unavailable' ? t('tax.exportFailed') : '';
  } catch (failure) {
    console.log('Tax export failed:', messageOf(failure));
    return t('tax.exportFailed');
  }
}
