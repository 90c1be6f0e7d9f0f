import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { files } from '@/platform/files';
import { shareFile } from '@/platform/share';
import { lastDayOf, type Range } from './range';
import { timesheetCsv } from './timesheetCsv';
import type { ReportSection, Viewer } from './types';

export async function exportTimesheet(
  range: Range,
  sections: readonly ReportSection[],
  viewer: Viewer,
): Promise<void> {
  const [first, last] = [range.first, lastDayOf(range)];
  const path = `documents/Tavrel_Timesheets_${first}_to_${last}.csv` as const;
  try {
    await files.write(path, timesheetCsv(sections, viewer));
    const outcome = await shareFile(path, {
      title: t('timesheets.exportDialogTitle'),
      mimeType: 'text/csv',
      uti: 'public.comma-separated-values-text',
    });
    if (outcome === 'unavailable') {
      toastError(t('alerts.sharingUnavailable'));
      return;
    }
    logger.logEvent('timesheets_exported', { range_start: first, range_end: last, members: sections.length });
  } catch (failure) {
    toastError(humanizeDbError(failure, t('timesheets.exportFailed')));
  }
}
