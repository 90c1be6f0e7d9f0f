import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { shareCsv } from '@/core/shareCsv';
import { inEnglish, t } from '@/i18n/messages';
import { lastDayOf, type Range } from './range';
import { timesheetCsv } from './timesheetCsv';
import type { ReportSection, Viewer } from './types';

export async function exportTimesheet(
  range: Range,
  sections: readonly ReportSection[],
  viewer: Viewer,
): Promise<void> {
  const [first, last] = [range.first, lastDayOf(range)];
  try {
    const name = `Tavrel_Timesheets_${first}_to_${last}.csv`;
    const outcome = await shareCsv(
      name,
      inEnglish(() => timesheetCsv(sections, viewer)),
      t('timesheets.exportDialogTitle'),
    );
    if (outcome === 'unavailable') {
      toastError(t('alerts.sharingUnavailable'));
      return;
    }
    logger.logEvent('timesheets_exported', { range_start: first, range_end: last, members: sections.length });
  } catch (failure) {
    toastError(humanizeDbError(failure, t('timesheets.exportFailed')));
  }
}
