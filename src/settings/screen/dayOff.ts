/*
 * Finds the visits booked on weekdays that have just been switched off, asks the owner whether to
 * move them, and moves them if so. `offerDayOffMoves` plans twice, once for the question and once
 * after the answer, and `move` carries out the second plan. The working days are already saved by
 * then, so failures end in a toast and not in an error for the caller.
 */
import {
  type DayOffMovePlan,
  findDayOffBookings,
  moveDayOffBookings,
  prepareDayOffMoves,
} from '@/bulk/move/dayOff';
import { humanizeDbError } from '@/core/dbErrors';
import { confirmDialog, toast, toastError } from '@/core/dialogs';
import { isOfflineFailure } from '@/core/net';
import { nameOfWeekday } from '@/i18n/dates';
import { t, type TextKey } from '@/i18n/messages';
import type { DayRow } from './schedule';

/** Offers to move the visits of weekdays that the owner has just switched off. Never throws. */
export async function offerDayOffMoves(businessId: string, week: DayRow[], daysOff: number[]): Promise<void> {
  const activeDays = new Set(week.filter((day) => day.is_active).map((day) => day.day_of_week));
  // Holds the minutes of all days in the week, also the inactive ones; `activeDays` decides where
  // a visit may go.
  const dayMinutes = new Map(week.map((day) => [day.day_of_week, day.max_minutes]));
  const planMoves = async () => {
    const bookings = await findDayOffBookings(businessId, new Set(daysOff));
    // Null means that nothing is booked on those days, and then the owner isn't asked at all.
    return bookings.length ? prepareDayOffMoves(businessId, bookings, activeDays, dayMinutes) : null;
  };
  try {
    const plan = await planMoves();
    if (!plan) return;
    const isAgreed = await confirmDialog({
      title: t('settings.dayOffBookedTitle'),
      message: messageFor(plan, daysOff),
      confirmText: t('settings.dayOffMoveThem'),
      cancelText: t('settings.dayOffLeaveThem'),
    });
    if (!isAgreed) return;
    // Checked only after the owner agrees, so someone who leaves the visits where they are sees no
    // error.
    if (!activeDays.size) return toastError(t('settings.dayOffNoActiveDays'));
    // Plans again: if a visit was done meanwhile, its series has a new next visit, which must move too.
    const current = await planMoves();
    if (current) await move(businessId, current);
  } catch (failure) {
    toastError(wordsFor(failure, 'settings.dayOffCheckFailed'));
  }
}

function messageFor(plan: DayOffMovePlan, daysOff: number[]): string {
  const { moves, skipped } = plan;
  // Skipped visits count too: 1 move and 1 skipped give "2 visits", of which 1 can move.
  const count = moves.length + skipped;
  const day = daysOff.map((weekday) => nameOfWeekday(weekday, 'long')).join(', ');
  const warnings: [count: number, key: TextKey][] = [
    [plan.daily, 'settings.dayOffDailyWarning'],
    [plan.confirmed, 'settings.dayOffConfirmedWarning'],
    [plan.fixed, 'settings.dayOffFixedWarning'],
    [plan.today, 'settings.dayOffTodayWarning'],
    [plan.capacityDays, 'settings.dayOffCapacityWarning'],
  ];
  // One line each: the body, the warnings whose number is above 0, and the closing notice. If only
  // `plan.fixed` is 1, the message has three lines.
  return [
    t('settings.dayOffBookedBody', { count, day, movable: moves.length, skipped }),
    ...warnings.filter(([number]) => number > 0).map(([number, key]) => t(key, { count: number })),
    t('settings.dayOffNoAutoNotice'),
  ].join('\n');
}

async function move(businessId: string, plan: DayOffMovePlan): Promise<void> {
  try {
    const { moved, skipped } = await moveDayOffBookings(businessId, plan);
    toast(t('settings.dayOffMoveResult', { moved, skipped }));
  } catch (failure) {
    toastError(wordsFor(failure, 'settings.dayOffMoveFailed'));
  }
}

/** The usual words for a lost connection say that nothing was changed, but the working days were saved. */
const wordsFor = (failure: unknown, key: TextKey): string =>
  isOfflineFailure(failure) ? t(key) : humanizeDbError(failure, t(key));
