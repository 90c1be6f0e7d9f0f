import { z } from 'zod';
import { readCopy } from '@/core/offline/readCopy';
import { billingEmailOf } from '../../../supabase/functions/_shared/documents/records';
import { normaliseEmail } from '../emailStatus';
import { storage } from '@/platform/storage';
import type { Client } from '../types';

// The phone stores when the address for invoices was changed: earlier bounces don't concern the new one.

const Stored = z.object({ address: z.string(), at: z.string() });
export type ClientEmailChange = z.infer<typeof Stored>;

type Emails = Partial<Pick<Client, 'email' | 'invoice_email'>>;

const keyOf = (clientId: string) => `tavrel_client_email_changed:${clientId}`;

async function recordClientEmailChange(clientId: string, address: string): Promise<void> {
  if (!clientId || !normaliseEmail(address)) return;
  const change: ClientEmailChange = { address: address.trim(), at: new Date().toISOString() };
  await storage.set(keyOf(clientId), JSON.stringify(change)).catch(() => {});
}

export async function readClientEmailChange(clientId: string): Promise<ClientEmailChange | null> {
  return Stored.safeParse(await readCopy(keyOf(clientId))).data ?? null;
}

export async function noteEmailChange(clientId: string, before: Emails, after: Emails): Promise<void> {
  const address = billingEmailOf(after);
  const isNew = normaliseEmail(address) !== normaliseEmail(billingEmailOf(before));
  if (isNew) await recordClientEmailChange(clientId, address);
}
