import { notifyJobTimes } from '@/timer/jobTimeChanges';
import { instantOf } from '@/jobs/times/timerRules';
import { notifyHoursRequests } from '../requestChanges';
import { isRequest } from './records';
import { type HoursScope, isOwner } from './scope';
import { MOST_STORED_CHARACTERS, mendList, readList, type StoredList, writeList } from './stored';
import type { HoursRequest } from './types';

// A receipt is a request as the backend returned it when it was sent, withdrawn or decided on this phone. With
// receipts, screens show what was done even when the load that follows fails.

const MOST_RECEIPTS = 1000;

/** The owner may see everybody's requests, others their own. */
export const isRequestVisibleTo = (value: unknown, member: HoursScope): value is HoursRequest =>
  isRequest(value) &&
  value.businessId === member.businessId &&
  (isOwner(member) || value.workerId === member.userId);

export const RECEIPTS: StoredList<HoursRequest> = { name: 'HOURS_RECEIPTS_V1', isItem: isRequestVisibleTo };

export const readReceipts = (member: HoursScope): Promise<HoursRequest[]> => readList(RECEIPTS, member);

/** Call it only within `locked`. */
export async function retainReceipt(member: HoursScope, request: HoursRequest): Promise<void> {
  await mendList(RECEIPTS, member); // a broken list would refuse every receipt
  const others = (await readReceipts(member)).filter(({ id }) => id !== request.id);
  const receipts = [...others, request].slice(-MOST_RECEIPTS);
  while (receipts.length > 1 && JSON.stringify(receipts).length > MOST_STORED_CHARACTERS) receipts.shift();
  await writeList(RECEIPTS, member, receipts);
}

/** Returns each request once: its last row, or its receipt if that is newer. */
export function mergeReceipts(
  rows: readonly HoursRequest[],
  receipts: readonly HoursRequest[],
): HoursRequest[] {
  const merged = new Map(rows.map((row) => [row.id, row]));
  for (const receipt of receipts) {
    const row = merged.get(receipt.id);
    if (!row || isNewer(receipt, row)) merged.set(receipt.id, receipt);
  }
  return [...merged.values()];
}

const timeOf = ({ reviewedAt, createdAt }: HoursRequest): number => instantOf(reviewedAt ?? createdAt);

const isNewer = (receipt: HoursRequest, row: HoursRequest): boolean =>
  timeOf(receipt) > timeOf(row) || (row.status === 'pending' && receipt.status !== 'pending');

/** Notifies the screens that show requests or, after an approval, job times. */
export function notifyRequestScreens({ status }: HoursRequest): void {
  if (status === 'approved') notifyJobTimes();
  notifyHoursRequests();
}
