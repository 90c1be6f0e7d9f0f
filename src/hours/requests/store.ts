import { z } from 'zod';
import { messageOf } from '@/core/net';
import { randomUuid } from '@/platform/uuid';
import { notifyHoursRequests } from '../requestChanges';
import { invalidResponse, requestIn } from './hoursData';
import { notifyRequestScreens, retainReceipt } from './receipts';
import { isLine, LONGEST_REASON, validateHoursValues, Values } from './records';
import { askAsMember, assertCurrent, authorize, type HoursScope, locked, scope } from './scope';
import { MOST_STORED_CHARACTERS, readList, type StoredList, writeList } from './stored';
import type { HoursLine, HoursRequest, HoursValues } from './types';

// A member drafts corrections of their own hours on the phone, and sends those of a day to the owner. A draft keeps its
// request's id until the backend has confirmed it, so sending it twice makes one request.

const MOST_DRAFTS = 200;

/** A correction that the backend hasn't confirmed yet. */
export interface HoursDraft {
  requestId: string;
  /** The line as it was shown when the draft was saved. */
  line: HoursLine;
  proposed: HoursValues;
  reason: string;
  /** In "sending" and "retry", the backend may already have the request. */
  state: 'draft' | 'sending' | 'retry';
  error?: string;
}

export interface HoursSubmitResult {
  submitted: HoursRequest[];
  remaining: HoursDraft[];
  error?: unknown;
}

const Draft = z.object({
  requestId: z.guid(),
  line: z.custom<HoursLine>(isLine),
  proposed: Values,
  reason: z.string(),
  state: z.enum(['draft', 'sending', 'retry']),
});

export const DRAFTS: StoredList<HoursDraft> = {
  name: 'HOURS_DRAFTS_V1',
  isItem: (item, { userId }): item is HoursDraft => Draft.safeParse(item).data?.line.workerId === userId,
};

export const getHoursDrafts = async (): Promise<HoursDraft[]> => readList(DRAFTS, scope());

/** Replaces an earlier draft of the same line. */
export async function saveHoursDraft(
  line: HoursLine,
  proposed: HoursValues,
  reason: string,
): Promise<HoursDraft> {
  const member = scope();
  const draft: HoursDraft = {
    requestId: randomUuid(),
    line,
    proposed,
    reason: reason.trim(),
    state: 'draft',
  };
  const isOpen = line.workerId === member.userId && !line.running && !line.provisional;
  if (!isOpen || !canBeProposed(draft) || draft.reason.length > LONGEST_REASON) {
    throw new Error('time_invalid_range');
  }
  await locked(async () => {
    const drafts = await readList(DRAFTS, member);
    const others = drafts.filter((other) => other.line.key !== line.key);
    requireUnsent(drafts.find((other) => other.line.key === line.key));
    const next = [...others, draft];
    if (next.length > MOST_DRAFTS || JSON.stringify(next).length > MOST_STORED_CHARACTERS) {
      throw new Error('hours_draft_full');
    }
    await writeList(DRAFTS, member, next);
  });
  notifyHoursRequests();
  return draft;
}

const canBeProposed = ({ line, proposed, reason }: HoursDraft): boolean =>
  validateHoursValues(line.targetKind, proposed) && !!reason.trim();

/** Throws for a draft that may have arrived: only sending it again shows what became of it. */
function requireUnsent(draft: HoursDraft | undefined): void {
  if (draft && draft.state !== 'draft') throw new Error('hours_draft_in_flight');
}

export async function removeHoursDraft(requestId: string): Promise<void> {
  const member = scope();
  await locked(async () => {
    const drafts = await readList(DRAFTS, member);
    requireUnsent(drafts.find((draft) => draft.requestId === requestId));
    await writeList(
      DRAFTS,
      member,
      drafts.filter((draft) => draft.requestId !== requestId),
    );
  });
  notifyHoursRequests();
}

const sends = new Map<string, Promise<HoursSubmitResult>>();

/** Sends the day's drafts to the owner, one after another. A call meanwhile gets the same result. */
export async function submitHoursDay(day: string): Promise<HoursSubmitResult> {
  const member = scope();
  const name = `${member.key}:${day}`;
  const running = sends.get(name);
  if (running) return running;
  const send = sendDay(day, member).finally(() => sends.delete(name));
  sends.set(name, send);
  return send;
}

async function sendDay(day: string, member: HoursScope): Promise<HoursSubmitResult> {
  const draftsOfDay = async () => (await readList(DRAFTS, member)).filter((draft) => draft.line.day === day);
  const waiting = await draftsOfDay();
  const submitted: HoursRequest[] = [];
  try {
    await authorize(member);
    for (const draft of waiting) {
      const request = await sendDraft(draft, member);
      if (request) submitted.push(request);
    }
  } catch (error) {
    assertCurrent(member);
    await noteFailure(day, error, member);
    return { submitted, remaining: await draftsOfDay(), error };
  }
  return { submitted, remaining: await draftsOfDay() };
}

/** Returns null when the draft was removed meanwhile. */
async function sendDraft(draft: HoursDraft, member: HoursScope): Promise<HoursRequest | null> {
  const { requestId, line, proposed, reason } = draft;
  if (!canBeProposed(draft)) throw new Error('time_invalid_range');
  const isWaiting = await locked(async () => {
    const drafts = await readList(DRAFTS, member);
    const { error: _error, ...sending } = { ...draft, state: 'sending' as const };
    const next = drafts.map((other) => (other.requestId === requestId ? sending : other));
    if (!next.includes(sending)) return false;
    await writeList(DRAFTS, member, next);
    return true;
  });
  if (!isWaiting) return null;

  const answer = await askAsMember(member, (client) =>
    client.rpc('hours_submit', {
      p_business_id: member.businessId,
      p_request_id: requestId,
      p_target_kind: line.targetKind,
      p_target_id: line.targetId,
      p_day: line.day,
      p_expected_base: line.baselineToken,
      p_start_at: proposed.start,
      p_end_at: proposed.end,
      p_break_minutes: proposed.breakMinutes,
      p_reason: reason,
    }),
  );
  const request = requestIn(answer, requestId, member);
  if (request.workerId !== member.userId || request.line.key !== line.key) throw invalidResponse();

  await locked(async () => {
    // In this order: if the app is killed in between, the draft can be sent again, which returns the same request.
    await retainReceipt(member, request);
    const drafts = await readList(DRAFTS, member);
    await writeList(
      DRAFTS,
      member,
      drafts.filter((other) => other.requestId !== requestId),
    );
  });
  notifyRequestScreens(request);
  return request;
}

const REFUSED_FOR_GOOD = new RegExp(
  'time_(invalid|not_allowed|revision_conflict|owner_adjusted|already_pending|request_reused)' +
    '|hours_(invalid|not_allowed|conflict|backend_unavailable|stale_base|request_pending|request_reused)',
);

/** Notes the failure in the drafts. Those that were refused for good can be edited or removed again. */
async function noteFailure(day: string, failure: unknown, member: HoursScope): Promise<void> {
  const error = messageOf(failure);
  const state = REFUSED_FOR_GOOD.test(error) ? 'draft' : 'retry';
  await locked(async () => {
    const drafts = await readList(DRAFTS, member);
    const next = drafts.map((draft) =>
      draft.line.day === day && draft.state === 'sending' ? ({ ...draft, state, error } as const) : draft,
    );
    await writeList(DRAFTS, member, next);
  });
  notifyHoursRequests();
}

export async function withdrawHoursRequest({ id, ...request }: HoursRequest): Promise<HoursRequest> {
  const member = scope();
  if (request.businessId !== member.businessId || request.workerId !== member.userId) {
    throw new Error('time_not_allowed');
  }
  await authorize(member);
  const call = { p_business_id: member.businessId, p_request_id: id };
  const withdrawn = requestIn(
    await askAsMember(member, (client) => client.rpc('hours_withdraw', call)),
    id,
    member,
  );
  await locked(() => retainReceipt(member, withdrawn));
  notifyRequestScreens(withdrawn);
  return withdrawn;
}
