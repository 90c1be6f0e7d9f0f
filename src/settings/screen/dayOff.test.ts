/*
 * Tests `offerDayOffMoves` against a test backend, from the question to the dates stored
 * afterwards. A fake dialog host records each question, runs `meanwhile` while it is open, and
 * answers with `agrees`. `switchOff` builds the week that the owner has just saved and starts the
 * offer.
 */
import { beforeEach, expect, test } from 'vitest';
import { __registerDialogHost, type DialogRequest } from '@/core/dialogs';
import { isoDayWeekday } from '@/core/businessDay';
import { nameOfWeekday } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { day } from '../../../supabase/tests/visits';
import { freshBackend } from '../../../tests/support/backend';
import { moveSheetPhone } from '../../../tests/support/moveSheetPhone';
import { people } from '../../../tests/support/people';
import { offerDayOffMoves } from './dayOff';

const backend = freshBackend();
const phone = moveSheetPhone(backend);
const JOBS = { path: '/rest/v1/jobs' };
const MOVE = { path: '/rest/v1/rpc/bulk_move_jobs' };
const weekday = (offset: number) => isoDayWeekday(day(offset));

const asked: DialogRequest[] = [];
let agrees: boolean;
/**
 * Stands for what happens elsewhere between the question and the answer.
 */
let meanwhile: () => unknown;
beforeEach(() => {
  // Emptied in place, because the dialog host and the tests share this one array.
  asked.length = 0;
  agrees = true;
  meanwhile = () => {};
  __registerDialogHost(async (request) => {
    asked.push(request);
    await meanwhile();
    return agrees;
  });
});

/** What the app does after the owner has switched off the weekdays of these days. */
function switchOff(...offsets: number[]) {
  const off = offsets.map(weekday);
  // Seven rows, for weekdays 0 to 6, of which only those in `off` are inactive. Each day has room
  // for 60 minutes.
  const week = Array.from({ length: 7 }, (_, day_of_week) => ({
    day_of_week,
    is_active: !off.includes(day_of_week),
    max_minutes: 60,
    start_time: '07:30',
  }));
  return offerDayOffMoves(people.owner.id, week, off);
}

// Both visits are on the day switched off. Abe's has a fixed start time, so it moves but adds a
// warning; Ben's is invoiced, so it is skipped. That gives 1 + 1 = 2 visits in the question.
test('the owner is told what can move, and the visits go to the nearest working day', async () => {
  const { id } = await phone.book('Abe', { scheduled_date: day(2), fixed_start_time: '09:00' });
  const invoiced = await phone.book('Ben', { scheduled_date: day(2), payment_status: 'invoiced' });
  await switchOff(2);
  const name = nameOfWeekday(weekday(2), 'long');
  expect(asked.map(({ message }) => message?.split('\n'))).toEqual([
    [
      `2 visits on ${name}: 1 can move; 1 stay booked.`,
      t('settings.dayOffFixedWarning', { count: 1 }),
      t('settings.dayOffNoAutoNotice'),
    ],
  ]);
  expect(phone.toasts).toEqual([t('settings.dayOffMoveResult', { moved: 1, skipped: 1 })]);
  expect(await phone.read(id)).toMatchObject({ scheduled_date: day(3) });
  expect(await phone.read(invoiced.id)).toMatchObject({ scheduled_date: day(2) });
});

test('a series leaves the day though its one visit to come is done while the owner reads the question', async () => {
  // Eight weeks are 56 days, so a visit 54 days ago puts the next one on day 2, the day to be
  // switched off.
  const series = { scheduled_date: day(-54), status: 'completed', frequency: 'Bi-Monthly (8w)' } as const;
  const { clientId } = await phone.book('Abe', series);
  const visits = async () => {
    const ofClient = 'select id, scheduled_date::text as day from jobs where client_id = $1 order by day';
    return (await backend.regions.AU.db.query(ofClient, [clientId])).rows;
  };
  // Completing the visit of day 2 while the question is open creates a new one on day 58, the same
  // weekday (58 = 2 + 8 × 7). Only the second plan can find it.
  meanwhile = async () => phone.elsewhere((await visits())[1].id, { status: 'completed' });
  await switchOff(2);
  // Day 2 stays, as it is done now; day 58 has moved on to day 59.
  expect((await visits()).map((visit) => visit.day)).toEqual([day(-54), day(2), day(59)]);
});

test('nothing moves without visits, without the owner’s word or without a working day', async () => {
  await switchOff(2);
  expect(asked).toEqual([]);
  const { id } = await phone.book('Abe', { scheduled_date: day(2) });
  agrees = false;
  await switchOff(2);
  agrees = true;
  // With all seven weekdays off the owner is still asked and agrees, but there is no day to move
  // to. The single toast below also proves that declining was silent.
  await switchOff(0, 1, 2, 3, 4, 5, 6);
  expect(phone.toasts).toEqual([t('settings.dayOffNoActiveDays')]);
  expect(await phone.read(id)).toMatchObject({ scheduled_date: day(2) });
});

test.each([
  ['the visits could not be read', JOBS, 'cut', 'settings.dayOffCheckFailed'],
  ['the move was refused', MOVE, { status: 400, body: { code: 'P0001' } }, 'settings.dayOffMoveFailed'],
  ['the answer to the move was lost', MOVE, 'lost-answer', 'settings.dayOffCheckFailed'],
] as const)('when %s, the owner knows that the working days are saved', async (_case, call, fault, key) => {
  await phone.book('Abe', { scheduled_date: day(2) });
  // The fault repeats without end, so a retry can't get past it.
  backend.faults.next(call, fault, { times: Infinity });
  await switchOff(2);
  expect(phone.toasts).toEqual([t(key)]);
});
