import { beforeEach, expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet, untilSheetsSettled } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness, type UsualBusiness } from './support/usualBusiness.ts';
import { addCrewWeek, openCrewWeek } from './support/crewWeek.ts';

const demo = freshDemo();

let sam: UsualBusiness;
let toms: Phone;
let sams: Phone;

beforeEach(async () => {
  sam = await usualBusiness(demo);
  await addCrewWeek(sam);
  toms = await sam.phoneOf('Tom');
  await openCrewWeek(toms, 'My hours');
});

async function openDay(day: RegExp): Promise<void> {
  // The last week's days are shown until this week's are loaded.
  await toms.getByText('Showing the last loaded period.').waitFor({ state: 'hidden' });
  await button(toms, day).tap();
}

/** Tom proposes another value for a line of the open day. */
async function correct(line: string, field: string, value: string, reason: string): Promise<void> {
  await button(toms, `Edit time for ${line}`).first().tap();
  await enter(sheet(toms).getByLabel(field), value);
  await sheet(toms).getByLabel('Why?').fill(reason);
  await button(sheet(toms), 'Done').tap();
  await sees(toms, 'Draft · not sent');
  await untilSheetsSettled(toms); // it gives the focus back to the line, which scrolls there
}

async function openRequest(reason: string): Promise<void> {
  await sams.getByRole('tab', { name: 'Requests' }).tap();
  await sams.getByRole('button', { name: reason }).tap();
  await sees(sheet(sams), 'Review correction');
}

async function approve(reason: string): Promise<void> {
  await openRequest(reason);
  await button(sheet(sams), 'Approve correction').tap();
  await sees(sheet(sams), 'Approved');
  await button(sheet(sams), 'Close').tap();
  await untilSheetsSettled(sams);
  await sams.getByRole('tab', { name: 'Hours' }).tap();
}

test('a drafted correction outlives a restart and a lost answer, and counts once approved', async () => {
  await openDay(/^Mon/);
  await correct('Shift', 'Start', '06:30', 'Loaded the truck');
  await toms.reload();
  await openCrewWeek(toms, 'My hours');
  await openDay(/^Mon/);
  await sees(toms, 'Draft · not sent');

  demo.backend.faults.next({ path: '/rest/v1/rpc/hours_submit' }, 'lost-answer');
  await button(toms, 'Send to owner').tap();
  await sees(toms, /^Could not confirm sending/);
  await button(toms, 'Send to owner').tap();
  await sees(toms, 'Awaiting owner');

  sams = await sam.phoneOf('Sam');
  await openCrewWeek(sams, /^Timesheets.*1$/);
  const hours = sams.getByRole('group', { name: 'Tom' });
  await sees(hours, '$420.00');
  await approve('Loaded the truck');
  await sees(hours, '14h 30m');
  await sees(hours, '$435.00');

  await button(toms, 'Next week').tap();
  await button(toms, 'Previous week').tap();
  await sees(toms, 'Shift · Owner correction');
  await sees(toms, 'Approved');
});

test('a break shortens the work and not the pay, and a shift that has changed since is declined', async () => {
  await sam.query(
    "update time_entries set clock_out = clock_in + interval '510 min' where business_id = $1 and clock_out is null",
  );
  await openDay(/^Wed/);
  await correct('Nora', 'Break minutes', '15', 'Lunch');
  await button(toms, 'Send to owner').tap();
  await sees(toms, 'Awaiting owner');
  await openDay(/^Tue/);
  await correct('Shift', 'Finish', '4 pm', 'Tidied the van');
  await button(toms, 'Send to owner').tap();
  await sees(toms, 'Awaiting owner');

  sams = await sam.phoneOf('Sam');
  await openCrewWeek(sams, /^Timesheets/);
  const hours = sams.getByRole('group', { name: 'Tom' });
  await sees(hours, '5h 30m');
  await approve('Lunch');
  await sees(hours, '5h 15m');
  await sees(hours, '$570.00');

  await button(hours, /^Tue/).tap();
  await enter(sheet(sams).getByRole('textbox', { name: /^Clock Out/ }), '1545');
  await button(sheet(sams), 'Save').tap();
  await sees(hours, /3:45/);
  await openRequest('Tidied the van');
  await sees(sheet(sams), 'Recorded hours changed after this request');
  expect(await button(sheet(sams), 'Approve correction').isDisabled()).toBe(true);
  await button(sheet(sams), 'Decline').tap();
  await sees(sheet(sams), /^Tell the worker why/);
  await enter(sheet(sams).getByLabel('Reason if declining'), 'Please send it again');
  await button(sheet(sams), 'Decline').tap();
  await sees(sheet(sams), 'Not approved');

  await button(toms, 'Next week').tap();
  await button(toms, 'Previous week').tap();
  await sees(toms, 'Not approved · Please send it again');
});
