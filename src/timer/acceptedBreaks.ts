import { z } from 'zod';
import { getClient, getClientRegion, getClientRevision } from '@/core/backend/state';
import { isMissingFunctionError } from '@/core/dbErrors';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { piecesOf } from '@/core/piecesOf';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import { type AcceptedBreak, acceptedWorkingMinutes } from './breaks';
import { AUTOTIMER_RULES, instantOf } from '@/jobs/times/timerRules';

const RPC = 'hours_accepted_breaks';
const IDS_A_CALL = 50;
const CALL_MS = 12_000;
const MOST_CACHED = 2000;

const Breaks: z.ZodType<AcceptedBreak[]> = z.array(
  z
    .object({
      target_kind: z.enum(['job_timer', 'visit']),
      target_id: z.string(),
      business_id: z.string(),
      request_id: z.string(),
      job_id: z.string(),
      worker_id: z.string(),
      start_at: z.string(),
      end_at: z.string(),
      break_minutes: z.int(),
      revision: z.int().min(0),
    })
    .refine(
      ({ start_at, end_at, break_minutes }) =>
        instantOf(end_at) - instantOf(start_at) <= AUTOTIMER_RULES.maxRealVisitMs &&
        acceptedWorkingMinutes(start_at, end_at, break_minutes) !== null,
    ),
);

/** Throws if a row is invalid: a doubtful break must not shorten anybody's working time. */
function breaksIn(rows: unknown): AcceptedBreak[] {
  const { data } = Breaks.safeParse(rows);
  if (!data) throw new Error('time_storage_invalid');
  return data;
}

function breaksInText(text: string): AcceptedBreak[] {
  let rows: unknown;
  try {
    rows = JSON.parse(text);
  } catch {
    // `rows` stays undefined, which `breaksIn` refuses.
  }
  return breaksIn(rows);
}

/** The signed-in member. `revision` grows with each sign-in. */
interface Reader {
  userId: string;
  businessId: string;
  key: string;
  revision: number;
}

function presentReader(): Reader | null {
  const [region, businessId, userId] = [getClientRegion(), getCachedBusinessId(), getCachedUserId()];
  if (!region || !businessId || !userId) return null;
  const key = `HOURS_WORK_BREAKS:${region}:${businessId}:${userId}`;
  return { userId, businessId, key, revision: getClientRevision() };
}

function isPresent({ key, revision }: Reader): boolean {
  const present = presentReader();
  return present?.key === key && present.revision === revision;
}

function requirePresent(reader: Reader): void {
  if (!isPresent(reader)) throw new Error('time_account_changed');
}

/** The owner may see everybody's breaks, others their own. */
const mayRead = ({ userId, businessId }: Reader, row: AcceptedBreak): boolean =>
  row.business_id === businessId && [businessId, row.worker_id].includes(userId);

export async function cachedAcceptedWorkBreaks(jobIds: readonly string[]): Promise<AcceptedBreak[]> {
  const reader = presentReader();
  const text = reader && (await storage.get(reader.key));
  if (!text || !isPresent(reader)) return [];
  const wanted = new Set(jobIds);
  return breaksInText(text).filter((row) => wanted.has(row.job_id) && mayRead(reader, row));
}

/** Reads the accepted breaks from the backend, and stores them on the phone. */
export async function readAcceptedWorkBreaks(jobIds: readonly string[]): Promise<AcceptedBreak[]> {
  const reader = presentReader();
  if (!reader || !jobIds.length) return [];
  const wanted = new Set(jobIds);
  let rows: AcceptedBreak[];
  try {
    const pieces = piecesOf([...wanted], IDS_A_CALL);
    rows = (await Promise.all(pieces.map((ids) => fetchBreaks(ids, reader)))).flat();
  } catch (failure) {
    if (isMissingFunctionError(failure, RPC)) return [];
    throw failure;
  }
  await exclusively(reader.key, async () => {
    requirePresent(reader);
    const text = await storage.get(reader.key);
    requirePresent(reader);
    const others = othersIn(text).filter(({ job_id }) => !wanted.has(job_id));
    const room = Math.max(MOST_CACHED - rows.length, 0);
    await storage.set(reader.key, JSON.stringify([...rows, ...others.slice(0, room)]));
  });
  requirePresent(reader);
  return rows;
}

async function fetchBreaks(jobIds: string[], reader: Reader): Promise<AcceptedBreak[]> {
  const call = getClient().rpc(RPC, { p_business_id: reader.businessId, p_job_ids: jobIds });
  const rows = breaksIn(await dataOf(call, CALL_MS).finally(() => requirePresent(reader)));
  if (rows.every((row) => jobIds.includes(row.job_id) && mayRead(reader, row))) return rows;
  throw new Error('hours_response_invalid');
}

/** A broken list counts as empty: it is only a copy. */
function othersIn(text: string | null): AcceptedBreak[] {
  try {
    return breaksInText(text ?? '[]');
  } catch {
    return [];
  }
}
