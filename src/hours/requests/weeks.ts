import { z } from 'zod';
import { getBusinessDateOffset, isIsoDay } from '@/core/businessDay';
import { HOURS_WEEK_KEY_START } from '@/core/offline/caches';
import { storage } from '@/platform/storage';
import { notifyHoursRequests } from '../requestChanges';
import { businessClock, type DaySpan, fetchLines, fetchRequests } from './hoursData';
import { isRequestVisibleTo, mergeReceipts, readReceipts, RECEIPTS } from './receipts';
import { isLine } from './records';
import { assertCurrent, authorize, type HoursScope, locked, scope } from './scope';
import { DRAFTS } from './store';
import { mendList, readStored, nextLoadNumber, writeCopy, writeStored } from './stored';
import type { HoursLine, HoursRequest } from './types';

const MOST_WEEKS = 12;

/** What is recorded of a member's hours in seven days, and their requests to correct it. */
export interface HoursWeek {
  startDay: string;
  endDay: string;
  tzid: string;
  country: string;
  lines: HoursLine[];
  requests: HoursRequest[];
  loadedAt: string;
}

const weekKey = ({ key }: HoursScope, startDay: string): string =>
  `${HOURS_WEEK_KEY_START}${key}:${startDay}`;

/** Seven days from any weekday on. */
function weekRange(startDay: string): DaySpan {
  if (!isIsoDay(startDay)) throw new Error('time_invalid_range');
  return { first: startDay, last: getBusinessDateOffset(startDay, 6) };
}

const isIn = ({ first, last }: DaySpan, { line }: HoursRequest): boolean =>
  line.day >= first && line.day <= last;

/** The week as it was loaded last, with what this phone has sent since. Null without a copy on the phone. */
export async function getCachedHoursWeek(startDay: string): Promise<HoursWeek | null> {
  const days = weekRange(startDay);
  const member = scope();
  const isOwn = (value: unknown): value is HoursRequest =>
    isRequestVisibleTo(value, member) && value.workerId === member.userId;
  const Week = z.object({
    startDay: z.literal(startDay),
    endDay: z.string(),
    tzid: z.string(),
    country: z.string(),
    lines: z.array(z.custom<HoursLine>((line) => isLine(line) && line.workerId === member.userId)),
    requests: z.array(z.custom<HoursRequest>(isOwn)),
    loadedAt: z.string(),
  });
  const isWeek = (value: unknown): value is HoursWeek => Week.safeParse(value).success;

  const week = await readStored(member, weekKey(member, startDay), isWeek);
  if (!week) return null;
  const receipts = (await readReceipts(member)).filter((receipt) => isOwn(receipt) && isIn(days, receipt));
  return { ...week, requests: mergeReceipts(week.requests, receipts) };
}

/** Loads the week from the backend, and keeps it on the phone. */
export async function refreshHoursWeek(startDay: string): Promise<HoursWeek> {
  const days = weekRange(startDay);
  const member = scope();
  const load = nextLoadNumber();
  await authorize(member);
  const clock = await businessClock(member);
  const [lines, requests] = await Promise.all([
    fetchLines(member, days, clock.tzid),
    fetchRequests(member, null, days),
  ]);
  const week: HoursWeek = {
    startDay,
    endDay: days.last,
    ...clock,
    lines,
    // The owner gets everybody's requests.
    requests: requests.filter((request) => request.workerId === member.userId && isIn(days, request)),
    loadedAt: new Date().toISOString(),
  };
  await locked(async () => {
    await makeRoom(startDay, member);
    await writeCopy(member, weekKey(member, startDay), week, load);
    await mendList(DRAFTS, member);
    await mendList(RECEIPTS, member);
  }).catch(() => assertCurrent(member)); // a full phone keeps no copy, but shows the week
  notifyHoursRequests();
  return week;
}

/**
 * Adds the week to the list of stored weeks. If there are too many, removes those that were loaded longest ago. Call it
 * before storing the week. Otherwise, if the app is killed in between, a stored week isn't listed, and never removed
 * here.
 */
async function makeRoom(startDay: string, member: HoursScope): Promise<void> {
  const key = `HOURS_WEEKS_INDEX_V1:${member.key}`;
  const isIndex = (value: unknown): value is unknown[] => Array.isArray(value);
  const index = (await readStored(member, key, isIndex).catch(() => null)) ?? [];
  const others = index.filter((day): day is string => typeof day === 'string' && day !== startDay);
  const weeks = [startDay, ...others];
  for (const day of weeks.slice(MOST_WEEKS)) await storage.remove(weekKey(member, day));
  await writeStored(member, key, weeks.slice(0, MOST_WEEKS));
}
