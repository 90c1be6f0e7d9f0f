/*
 * Loads correction requests for the owner, keeps the last lists on the phone, and sends approvals
 * and rejections. A list call authorizes the member, fetches, and stores its copy inside the lock;
 * the cached readers later merge those copies with the receipts. A decision takes three steps:
 * note an intent under the lock, send it with the lock released, then lock again to keep the
 * receipt and drop the intent. The intent outlives a failed call, which is what lets the same
 * decision be sent again.
 */
import { z } from 'zod';
import type { Json } from '@/core/database';
import { isRecord } from '@/core/json';
import { messageOf } from '@/core/net';
import { randomUuid } from '@/platform/uuid';
import { notifyHoursRequests } from '../requestChanges';
import { fetchRequestPage, fetchRequests, invalidResponse, PAGE_ROWS, requestIn } from './hoursData';
import {
  isRequestVisibleTo,
  mergeReceipts,
  notifyRequestScreens,
  readReceipts,
  RECEIPTS,
  retainReceipt,
} from './receipts';
import { isInConflict, LONGEST_REASON, hoursValuesOf } from './records';
import {
  askAsMember,
  authorize,
  type HoursScope,
  isOwner,
  locked,
  requireOwner,
  scope,
  TABLE_MS,
} from './scope';
import {
  mendList,
  MOST_STORED_CHARACTERS,
  readList,
  readStored,
  nextLoadNumber,
  type StoredList,
  writeCopy,
  writeList,
} from './stored';
import type { HoursRequest, HoursRequestStatus } from './types';

// The owner approves or rejects the members' corrections. A decision is noted on the phone first, and sent with the
// same id until its result is known. So a decision that is sent again isn't made twice.

type HoursDecision = 'approved' | 'rejected';

/** A decision whose result isn't known yet. */
export interface HoursDecisionIntent {
  requestId: string;
  /**
   * Made once, when the intent is noted, and repeated by every resend.
   */
  decisionId: string;
  action: HoursDecision;
  /**
   * Already trimmed. Empty only for an approval, because a rejection without words is refused
   * before it is noted.
   */
  reason: string;
}

export interface HoursHistoryPage {
  requests: HoursRequest[];
  /** Where the next page begins; null after the last one. */
  after: string | null;
}

const Intent = z.object({
  requestId: z.guid(),
  decisionId: z.guid(),
  action: z.enum(['approved', 'rejected']),
  reason: z.string(),
});

const INTENTS: StoredList<HoursDecisionIntent> = {
  name: 'HOURS_DECISIONS_V1',
  // Checks each stored item's shape when the list is used, as text on the phone can't be relied on
  // to match the type.
  isItem: (item): item is HoursDecisionIntent => Intent.safeParse(item).success,
};

/**
 * The scope's key is part of the name, so the copy of one scope isn't read under another.
 */
const pendingKey = ({ key }: HoursScope): string => `HOURS_REQUESTS_V1:${key}`;
const historyKey = ({ key }: HoursScope): string => `HOURS_HISTORY_V1:${key}`;

export async function listHoursRequests(status: HoursRequestStatus = 'pending'): Promise<HoursRequest[]> {
  const member = scope();
  // Taken before the first await, so the number belongs to the moment this load began, not to the
  // moment its answer came.
  const load = nextLoadNumber();
  await authorize(member, { ownerOnly: true });
  const requests = await fetchRequests(member, status);
  await locked(async () => {
    await writeCopy(member, pendingKey(member), requests, load);
    await mendList(INTENTS, member);
    await mendList(RECEIPTS, member);
  });
  // Announced after the lock is done, so a screen that reads the cache in response finds the new
  // list.
  notifyHoursRequests();
  return requests;
}

/** A page of requests that aren't pending, the newest first. `cursor` is the `after` of the page before. */
export async function listHoursHistoryPage(cursor?: string): Promise<HoursHistoryPage> {
  const member = scope();
  // A malformed cursor is refused before any call is made.
  if (cursor !== undefined && !isId(cursor)) throw new Error('time_invalid_range');
  const load = nextLoadNumber();
  await authorize(member, { ownerOnly: true });
  const requests = await fetchRequestPage(member, 'history', cursor ?? null);
  // Only a full page can have a successor: 50 rows give the id of the 50th, 49 give null. A
  // history of exactly 50 therefore costs one more call, which returns an empty page.
  const after = requests.length === PAGE_ROWS ? requests.at(-1)!.id : null;
  // A page that ends at the cursor it was asked to start after would send the reader round the
  // same page again.
  const isStuck = after !== null && after === cursor;
  if (isStuck || requests.some(({ status }) => status === 'pending')) throw invalidResponse();
  const page = { requests, after };
  // Only the first page is stored. Later ones go to the caller alone, so the copy always starts
  // with the newest request.
  if (cursor === undefined) {
    // The stored copy may be cut, while the caller still gets the full page.
    await locked(() => writeCopy(member, historyKey(member), shortened(page), load));
    notifyHoursRequests();
  }
  return page;
}

const isId = (value: unknown): boolean => z.guid().safeParse(value).success;

/** Cuts the page to what the phone can store. The next one begins after the last request that was kept. */
function shortened(page: HoursHistoryPage): HoursHistoryPage {
  let kept = page;
  // Drops the oldest request until the whole page fits as JSON. If 50 are two too many, 48 stay
  // and `after` becomes the id of the 48th, so the two dropped ones come with the next page.
  // Without a cut, `after` stays as it was.
  while (JSON.stringify(kept).length > MOST_STORED_CHARACTERS) {
    const requests = kept.requests.slice(0, -1);
    kept = { requests, after: requests.at(-1)?.id ?? null };
  }
  return kept;
}

/** The requests as they were loaded last, with what was decided on this phone since. */
export async function getCachedHoursRequests(): Promise<HoursRequest[]> {
  const member = scope();
  requireOwner(member);
  // One item that this member may not see makes the guard refuse the whole list, not just that
  // item.
  const isList = (value: unknown): value is HoursRequest[] =>
    Array.isArray(value) && value.every((item) => isRequestVisibleTo(item, member));
  const [listed, history, receipts] = await Promise.all([
    readStored(member, pendingKey(member), isList),
    readHistory(member),
    readReceipts(member),
  ]);
  // A missing copy counts as an empty list, so receipts are merged even when nothing was loaded
  // before.
  return mergeReceipts([...(listed ?? []), ...history.requests], receipts);
}

export async function getCachedHoursHistory(): Promise<HoursHistoryPage> {
  const member = scope();
  requireOwner(member);
  const [{ requests, after }, receipts] = await Promise.all([readHistory(member), readReceipts(member)]);
  // A receipt that is still pending would put an open request into the history.
  const decided = receipts.filter(({ status }) => status !== 'pending');
  return { requests: mergeReceipts(requests, decided), after };
}

async function readHistory(member: HoursScope): Promise<HoursHistoryPage> {
  // Stricter than the guard for the pending copy: the item must be visible to the member and also
  // decided.
  const isDecided = (value: unknown) => isRequestVisibleTo(value, member) && value.status !== 'pending';
  const History = z.object({
    requests: z.array(z.custom<HoursRequest>(isDecided)),
    after: z.guid().nullable(),
  });
  const isPage = (value: unknown): value is HoursHistoryPage => History.safeParse(value).success;
  return (await readStored(member, historyKey(member), isPage)) ?? { requests: [], after: null };
}

/** The owner's decision whose result isn't known yet. Only the same one can be sent again. */
export async function getHoursDecisionIntent(
  requestId: string,
): Promise<Pick<HoursDecisionIntent, 'action' | 'reason'> | null> {
  const member = scope();
  requireOwner(member);
  // Matched by request, which is enough because noteIntent keeps at most one intent for each.
  const intent = (await readList(INTENTS, member)).find((other) => other.requestId === requestId);
  return intent ? { action: intent.action, reason: intent.reason } : null;
}

/** Returns the request as it is afterwards: another device may have decided it, or its record may have changed. */
export async function decideHoursRequest(
  { id, businessId }: HoursRequest,
  action: HoursDecision,
  reason = '',
): Promise<HoursRequest> {
  const member = scope();
  requireOwner(member);
  if (businessId !== member.businessId) throw new Error('time_not_allowed');
  // Blanks alone count as no reason: a rejection with "  " becomes "" and is refused, an approval
  // passes. The trimmed words are also what noteIntent compares, so extra blanks don't make a
  // resend look different.
  const words = reason.trim();
  if (words.length > LONGEST_REASON || (action === 'rejected' && !words)) {
    throw new Error('time_invalid_range');
  }
  // Comes before the intent is noted, so a member who is refused here leaves nothing to resend.
  await authorize(member, { ownerOnly: true });
  // If the call below throws, this intent stays in the list, and the next attempt goes out with
  // its id.
  const intent = await locked(() => noteIntent(member, { requestId: id, action, reason: words }));
  const decided = await sendDecision(member, intent);
  // The receipt is kept before the intent is dropped. If the work stops in between, the decision
  // can still be sent again; the other way round, both could be lost.
  await locked(async () => {
    await retainReceipt(member, decided);
    // Read afresh, since other decisions may have been noted while the call was under way. Writing
    // back an earlier list would lose them.
    const intents = await readList(INTENTS, member);
    const others = intents.filter(({ decisionId }) => decisionId !== intent.decisionId);
    await writeList(INTENTS, member, others);
  });
  notifyRequestScreens(decided);
  return decided;
}

async function noteIntent(
  member: HoursScope,
  decision: Omit<HoursDecisionIntent, 'decisionId'>,
): Promise<HoursDecisionIntent> {
  const intents = await readList(INTENTS, member);
  const noted = intents.find(({ requestId }) => requestId === decision.requestId);
  // The same action and reason return the noted intent with its old id. Anything else is refused:
  // after an approval without words, a rejection with "Late" throws until the approval's result is
  // known.
  if (noted) {
    const isSame = noted.action === decision.action && noted.reason === decision.reason;
    if (!isSame) throw new Error('hours_draft_in_flight');
    return noted;
  }
  const intent = { ...decision, decisionId: randomUuid() };
  await writeList(INTENTS, member, [...intents, intent]);
  return intent;
}

async function sendDecision(member: HoursScope, intent: HoursDecisionIntent): Promise<HoursRequest> {
  const { requestId, decisionId, action, reason } = intent;
  const { businessId } = member;
  const call = {
    p_business_id: businessId,
    p_request_id: requestId,
    p_decision_id: decisionId,
    p_action: action,
    p_reason: reason,
  };
  try {
    return requestIn(
      await askAsMember(member, (client) => client.rpc('hours_decide', call)),
      requestId,
      member,
    );
  } catch (failure) {
    // Other failures leave the result open, so they pass through and the intent stays.
    if (!messageOf(failure).includes('hours_already_decided')) throw failure;
    // The request was decided already, perhaps with the other action. Its row is read and returned
    // as the result, and the caller then drops the intent.
    const row = await askAsMember(
      member,
      (client) =>
        client
          .from('hours_requests')
          .select('*')
          .match({ business_id: businessId, id: requestId })
          .maybeSingle(),
      TABLE_MS,
    );
    const request = requestIn(row, requestId, member);
    // A row that is still pending contradicts the failure, so the failure stands and the intent is
    // kept.
    if (request.status === 'pending') throw failure;
    return request;
  }
}

/** The request with the present state of its record. */
export async function fetchHoursRequestCurrent(request: HoursRequest): Promise<HoursRequest> {
  const member = scope();
  // The owner may look at every request of the business, a member only at their own.
  const isAllowed = isOwner(member) || request.workerId === member.userId;
  if (!isAllowed || request.businessId !== member.businessId) throw new Error('time_not_allowed');
  await authorize(member);
  const call = { p_business_id: member.businessId, p_request_id: request.id };
  const present: Json = await askAsMember(member, (client) => client.rpc('hours_request_current', call));
  if (!isRecord(present) || typeof present.exists !== 'boolean') throw invalidResponse();
  // A copy, so the request passed in stays unchanged. The conflict is judged by its status and by
  // the token its line had when it was made.
  return {
    ...request,
    latest: hoursValuesOf(present),
    conflict: isInConflict(request.status, request.line.baselineToken, present),
  };
}
