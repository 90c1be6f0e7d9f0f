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

/** Ids that a full phone could not store. Where it can't remove a used one either, a new one here takes its place. */
const unstored = new Map<string, string>();

const read = async (key: string): Promise<string | null> => unstored.get(key) ?? storage.get(key);

export const draftIdFor = async (request: InvoiceSendRequest): Promise<string> =>
  (await read(keyOf(request))) ?? newDraftIdFor(request);

export async function newDraftIdFor(request: InvoiceSendRequest): Promise<string> {
  const [key, id] = [keyOf(request), generateLocalUuid()];
  unstored.set(key, id);
  await storage.set(key, id).then(
    () => unstored.delete(key),
    () => {},
  );
  return id;
}

export async function forgetDraftId(request: InvoiceSendRequest, savedId: string): Promise<void> {
  const key = keyOf(request);
  if ((await read(key)) !== savedId) return;
  unstored.delete(key);
  await storage.remove(key).catch(() => unstored.set(key, generateLocalUuid()));
}
