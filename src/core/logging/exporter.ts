export type ReportResult = { success: true } | { success: false; error: unknown };

export const LogExporter = {
  exportLogs: async (): Promise<void> => {},
  sendReport: async (_context?: string): Promise<ReportResult> => ({ success: false, error: 'unbuilt' }),
  exportToSlack: (context?: string): Promise<ReportResult> => LogExporter.sendReport(context),
};
