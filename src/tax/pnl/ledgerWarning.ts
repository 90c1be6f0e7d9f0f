import { quotedCell, withLastRow } from '@/core/spreadsheet';
import { inEnglish, t } from '@/i18n/messages';

// The warning on reports that may lack refunds, as the backend doesn't record them yet.

export const reportLedgerWarning = (periodHasRefunds: boolean): string =>
  t(periodHasRefunds ? 'tax.ledgerUnavailableWithRefunds' : 'tax.ledgerUnavailable');

/** Adds the warning to a file as its last row. The file must have at least 2 columns. */
export function appendReportCsvWarning(csv: string, columnCount: number, periodHasRefunds: boolean): string {
  const texts = inEnglish(() => [t('tax.reportCsvNote'), reportLedgerWarning(periodHasRefunds)]).map(
    quotedCell,
  );
  return withLastRow(csv, columnCount, texts);
}
