import { generateLocalUuid } from '@/core/net';
import { storage } from '@/platform/storage';
import type { InvoiceSendRequest } from '../types';
import { isStandaloneInvoice } from './standaloneInvoice';

// The phone creates the id of a new document, and stores it until a save has succeeded. So if an insert's answer gets
// lost, the next attempt finds that row and creates no second one.

function keyOf({ userId, job, isQuote }: InvoiceSendRequest): string {
  const subject = isStandaloneInvoice(job) ? job.clients?.id : job.id;
  return `tavrel_new_${isQuote ? 'quote' : 'invoice'}_id:${userId}:${subject}`;
}

/** New ids that are only in memory, as the storage failed. The ids in storage are older, and may already be used. */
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
