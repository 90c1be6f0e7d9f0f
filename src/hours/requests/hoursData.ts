/*
 * Reads lines and requests from the backend and turns the rows into checked values. Every call
 * goes out through askAsMember, and its answer is held against the member's scope before it is
 * handed on. Whole lists come through readPages, which takes the cursor for each call from the
 * last item of the page before. The business's zone and country come from the cache when both are
 * there, and fill it otherwise.
 */
import { getIsoDateInTz, isKnownZone, resolveBusinessTz, zoneOrNone } from '@/core/businessDay';
import type { Database } from '@/core/database';
import { getCachedCountry, getCachedTzid, setCachedCountry, setCachedTzid } from '@/core/identity';
import { fieldsOf } from '@/core/json';
import { isOnShift } from '../clockEntry';
import { hoursLineKey, isLine, parseRequest, hoursValuesOf } from './records';
import { askAsMember, type HoursScope, TABLE_MS } from './scope';
import type { HoursLine, HoursRequest, HoursTargetKind } from './types';

/**
 * Both the limit that is asked for and the sign of the last page. A backend that returned fewer
 * rows per page than this would end the reading early.
 */
export const PAGE_ROWS = 50;
/**
 * Reached with the 50th full page, which throws. The longest list that can be returned has 2,499
 * items: 49 full pages and one of 49.
 */
const MOST_ROWS = 2500;

export const invalidResponse = (): Error => new Error('hours_response_invalid');

export interface DaySpan {
  first: string;
  last: string;
}

/** The business's zone and country. A business without a zone has the phone's. */
export async function businessClock(member: HoursScope): Promise<{ tzid: string; country: string }> {
  const [cachedZone, cachedCountry] = [getCachedTzid(), getCachedCountry()];
  // Both values have to be cached, and the zone has to be known here; otherwise the profile is
  // asked for both.
  if (cachedZone && cachedCountry && isKnownZone(cachedZone)) {
    return { tzid: cachedZone, country: cachedCountry };
  }
  const profile = await askAsMember(
    member,
    (client) => client.from('businesses').select('tzid, country').eq('id', member.businessId).maybeSingle(),
    TABLE_MS,
  );
  const [zone, country] = [zoneOrNone(profile?.tzid), profile?.country];
  // A missing country is an error, a missing zone isn't. A zone that is set but unknown is refused
  // rather than replaced.
  if (!country || (zone && !isKnownZone(zone))) throw invalidResponse();
  // Stored before resolveBusinessTz is called, as that call isn't handed the zone.
  setCachedTzid(zone ?? null);
  setCachedCountry(country);
  return { tzid: resolveBusinessTz(), country };
}

async function readPages<Item>(
  fetchPage: (after: string | null) => Promise<Item[]>,
  cursorOf: (last: Item) => string,
): Promise<Item[]> {
  const items: Item[] = [];
  let after: string | null = null;
  // With 120 items there are three calls: after null, after the 50th and after the 100th. The last
  // brings 20, which ends the loop. An empty page ends it too.
  for (;;) {
    const page = await fetchPage(after);
    items.push(...page);
    if (page.length < PAGE_ROWS) return items;
    const next = cursorOf(page.at(-1)!);
    // A backend that returns the same page again would keep the phone busy for ever.
    if (!next || next === after || items.length >= MOST_ROWS) throw invalidResponse();
    after = next;
  }
}

type LineRow = Database['public']['Functions']['hours_lines']['Returns'][number];

export async function fetchLines(member: HoursScope, days: DaySpan, zone: string): Promise<HoursLine[]> {
  // One date for all rows, taken in the zone passed in, so the lines don't disagree when midnight
  // passes on the phone.
  const today = getIsoDateInTz(zone, new Date());
  const rows = await readPages(
    async (after) =>
      rowsOf(
        await askAsMember(member, (client) =>
          client.rpc('hours_lines', {
            p_business_id: member.businessId,
            p_start: days.first,
            p_end: days.last,
            p_worker_id: member.userId,
            p_after: after,
            p_limit: PAGE_ROWS,
          }),
        ),
      ),
    (row) => row.page_key,
  );
  return rows.map((row) => lineOf(row, member, today));
}

function rowsOf<Row>(answer: Row[]): Row[] {
  // The row type holds only at compile time; an answer that isn't an array would otherwise fail
  // later, in map.
  if (!Array.isArray(answer)) throw invalidResponse();
  return answer;
}

function lineOf(row: LineRow, { businessId, userId }: HoursScope, today: string): HoursLine {
  const { worker_id: workerId, scheduled_date: day, target_id: targetId } = row;
  const targetKind = row.target_kind as HoursTargetKind;
  // These come out of stored JSON, so each is tested for its type before it is used.
  const { source, address, auto_clock_out } = fieldsOf(row.base);
  const recorded = hoursValuesOf(row);
  // A line without an end is running if its day is today or later; for an earlier day isOnShift
  // decides by the start. ISO dates compare correctly as text. Only today's shift can be
  // provisional.
  const line: HoursLine = {
    key: hoursLineKey(targetKind, targetId, day),
    targetKind,
    targetId,
    jobId: row.job_id,
    workerId,
    day,
    title: row.label ?? '',
    address: row.address ?? (typeof address === 'string' ? address : null),
    source: typeof source === 'string' ? source : 'recorded',
    recorded,
    baselineToken: row.base,
    running: !!recorded.start && !recorded.end && (day >= today || isOnShift({ clock_in: recorded.start })),
    provisional: targetKind === 'shift' && day === today && auto_clock_out === true,
  };
  // One row of another business or worker fails the whole read instead of being left out.
  if (row.business_id !== businessId || workerId !== userId || !isLine(line)) throw invalidResponse();
  return line;
}

/** "history" stands for all requests that aren't pending, null for every request. */
type ListedStatus = HoursRequest['status'] | 'history' | null;

export async function fetchRequestPage(
  member: HoursScope,
  status: ListedStatus,
  after: string | null,
  days?: DaySpan,
): Promise<HoursRequest[]> {
  // The start and end are sent only when days are given; without them the keys are absent, not
  // null.
  const rows = await askAsMember(member, (client) =>
    client.rpc('hours_requests', {
      p_business_id: member.businessId,
      p_status: status,
      p_after: after,
      p_limit: PAGE_ROWS,
      ...(days && { p_start: days.first, p_end: days.last }),
    }),
  );
  return rowsOf(rows).map((row) => parseRequest(row, member));
}

export const fetchRequests = (
  member: HoursScope,
  status: ListedStatus,
  days?: DaySpan,
): Promise<HoursRequest[]> =>
  readPages(
    (after) => fetchRequestPage(member, status, after, days),
    ({ id }) => id,
  );

/** Reads the request from a call's answer. Throws if it isn't the one that was asked for. */
export function requestIn(answer: unknown, id: string, member: HoursScope): HoursRequest {
  const request = parseRequest(answer, member);
  // Keeps a decision from being recorded against a different request.
  if (request.id !== id) throw invalidResponse();
  return request;
}
