import { alertDialog } from '@/core/dialogs';
import { t, type TextKey } from '@/i18n/messages';
import { mergeHistoryRows } from '../history/historyPage';
import type { InvoiceHistoryRow } from '../history/types';

/** The list that a row's actions change at once, and reload afterwards. */
export interface RowList {
  setAllJobs: (change: (rows: InvoiceHistoryRow[]) => InvoiceHistoryRow[]) => void;
  fetchHistory: () => Promise<void>;
}

export const showRow = (list: RowList, row: InvoiceHistoryRow): void =>
  list.setAllJobs((rows) => mergeHistoryRows(rows, [row]));

export const hideRow = (list: RowList, row: InvoiceHistoryRow): void =>
  list.setAllJobs((rows) => rows.filter(({ id }) => id !== row.id));

export const showTitledAlert = (titleKey: TextKey, message: string) =>
  alertDialog({ title: t(titleKey), message });

export const clientNameOf = (row: InvoiceHistoryRow): string => row.client?.name || t('term.job');
