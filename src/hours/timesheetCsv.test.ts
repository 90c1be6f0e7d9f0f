/*
 * Checks the CSV text from end to end: members, jobs and one clock entry go through
 * `buildSections` and `withTimesheetReportStats`, and the result is compared as the owner and as a
 * viewer without pay.
 */
import { expect, test } from 'vitest';
import { buildSections } from '../../supabase/functions/_shared/hours/sections';
import { aJob, aMember } from '../../tests/support/records.ts';
import { withTimesheetReportStats } from './report';
import { timesheetCsv } from './timesheetCsv';

const at = (time: string) => `2025-01-06T${time}:00Z`;
const members = [
  aMember({ user_id: 'eve', display_name: '=Eve "Ed" Hill ', hourly_rate: 30 }),
  aMember({ user_id: 'tom', display_name: 'Tom' }),
];
const jobs = ['eve', 'tom'].map((assigned_to) =>
  aJob({ assigned_to, status: 'completed', started_at: at('08:00'), completed_at: at('09:20') }),
);
/**
 * Only Eve has a clock entry. Tom's shift has to come from his job, which covers the "job times"
 * source.
 */
const entry = {
  id: 'entry',
  user_id: 'eve',
  scheduled_date: '2025-01-06',
  clock_in: at('07:00'),
  clock_out: at('15:10'),
  source: 'crew' as const,
  auto_clock_out: true,
};
const sections = withTimesheetReportStats(buildSections(members, jobs, [entry]), jobs, [], 'sam');
/**
 * The sign in these zone names is reversed: this one is an hour ahead of UTC, so 07:00Z prints as
 * 08:00.
 */
const zone = 'Etc/GMT-1';

test('each day is a line that a spreadsheet only shows, never runs', () => {
  // Eve's 07:00 to 15:10 is 490 minutes, and 490 / 60 × 30 gives 245.00. Her source is "auto
  // clock" although she clocked on herself, as `auto_clock_out` is enough.
  expect(timesheetCsv(sections, { isOwner: true, seesPay: true, zone })).toBe(
    `member,date,shift_start,shift_end,source,on_site_min,working_min,booked_min,jobs,hourly_rate,pay
"'=Eve ""Ed"" Hill","2025-01-06","08:00","16:10","auto clock",80,80,45,1,30.00,245.00
"Tom","2025-01-06","09:00","10:20","job times",80,80,45,1,,
`,
  );
});

test('who may not see pay gets no columns for it, and working time is the owner’s', () => {
  const [header, line] = timesheetCsv(sections, { isOwner: false, seesPay: false, zone }).split('\n');
  expect(header).toBe('member,date,shift_start,shift_end,source,on_site_min,booked_min,jobs');
  expect(line).toMatch(/,"auto clock",80,45,1$/);
});
