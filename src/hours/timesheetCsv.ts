/*
 * Writes report sections as CSV text. One table of columns supplies both the header and the cells,
 * so a column that the viewer may not see is missing from both. Text goes through `quotedCell`;
 * numbers are written bare.
 */
import { twoDecimals } from '@/core/money';
import { quotedCell } from '@/core/spreadsheet';
import { t } from '@/i18n/messages';
import { splitShiftInstant } from './requests/shiftTime';
import type { ReportDay, ReportSection, Viewer } from './types';

function sourceWords({ entryId, entryAuto, entryAutoOut, shiftDerived }: ReportDay): string {
  if (!entryId) return shiftDerived ? t('timesheets.csvSourceJobTimes') : '';
  // Tested before the automatic sources: a clock entry whose end was taken from job times says so,
  // even if it began automatically.
  if (shiftDerived) return t('timesheets.csvSourceClockDerived');
  return t(entryAuto || entryAutoOut ? 'timesheets.csvSourceAuto' : 'timesheets.csvSourceClock');
}

type Cell = (day: ReportDay, section: ReportSection) => string | number;

/** A line for each day of each member. Only viewers who may see pay and working time get columns for them. */
export function timesheetCsv(sections: readonly ReportSection[], { isOwner, seesPay, zone }: Viewer): string {
  const time = (stamp: string | null, day: string) => quotedCell(splitShiftInstant(stamp, day, zone).hhmm);
  // An unknown rate or pay leaves the cell empty, so it can't be mistaken for an amount of zero.
  const amount = (value: number | null) => (value === null ? '' : twoDecimals(value));
  // The order of the keys is the order of the columns, and the keys are the header. Spreading
  // `false` adds nothing, which is how a column is left out.
  const columns: Record<string, Cell> = {
    member: (_day, { displayName }) => quotedCell(displayName),
    date: ({ date }) => quotedCell(date),
    shift_start: ({ shiftStart, date }) => time(shiftStart, date),
    shift_end: ({ shiftEnd, date }) => time(shiftEnd, date),
    source: (day) => quotedCell(sourceWords(day)),
    on_site_min: (day) => day.onSiteMinutes + day.helperMinutes,
    ...(isOwner && { working_min: (day) => day.workingMinutes + day.workingHelperMinutes }),
    booked_min: (day) => day.bookedMinutes,
    jobs: (day) => day.jobsCompleted,
    ...(seesPay && {
      hourly_rate: ({ hourlyRate }) => amount(hourlyRate),
      pay: ({ pay }) => amount(pay),
    }),
  };
  const lines = sections.flatMap((section) =>
    section.days.map((day) => Object.values(columns).map((cellOf) => cellOf(day, section))),
  );
  // The last line ends with a line break too. Without any days, only the header is left.
  return [Object.keys(columns), ...lines].map((cells) => `${cells.join(',')}\n`).join('');
}
