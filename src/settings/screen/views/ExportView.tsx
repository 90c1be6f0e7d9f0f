import { exportDataAsCSV, exportInvoicesAsCSV } from '../../exports/exportLists';
import { DataSection } from '../../sections';

export const ExportView = () => (
  <DataSection onExportClients={exportDataAsCSV} onExportInvoices={() => exportInvoicesAsCSV()} />
);
