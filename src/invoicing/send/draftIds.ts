import { generateLocalUuid } from '@/core/net';
import { storage } from '@/platform/storage';
import type { InvoiceSendRequest } from '../types';
import { isStandaloneJob } from './standaloneJob';

// A new document's id is made on the phone and kept until a save has succeeded, also past the end of the app.
// So when an insert lands and its answer is lost, the next try finds that row and makes no second one.

function keyOf({ userId, job, isQuote }: InvoiceSendRequest): string {
  const subject = isStandaloneJob(job) ? job.clients?.id : job.id;
  return `tavrel_new_${isQuote ? 'quote' : 'invoice'}_id:${userId}:${subject}`;
}

export const draftIdFor = async (request: InvoiceSendRequest): Promise<string> =>
  (await storage.get(keyOf(request))) ?? newDraftIdFor(request);

export async function newDraftIdFor(request: InvoiceSendRequest): Promise<string> {
  const id = generateLocalUuid();
  await storage.set(keyOf(request), id);
  return id;
}

export async function forgetDraftId(request: InvoiceSendRequest, savedId: string): Promise<void> {
  const key = keyOf(request);
  if ((await storage.get(key)) === savedId) await storage.remove(key);
}
