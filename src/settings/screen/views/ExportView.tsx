/*
 * Hands the CSV exports of clients and invoices to the data section.
 */
import { exportDataAsCSV, exportInvoicesAsCSV } from '@/tax/exports/exportLists';
import { DataSection } from '../../sections';

/**
 * The wrapper keeps arguments of the callback from reaching `exportInvoicesAsCSV`.
 */
export const ExportView = () => (
  <DataSection onExportClients={exportDataAsCSV} onExportInvoices={() => exportInvoicesAsCSV()} />
);
