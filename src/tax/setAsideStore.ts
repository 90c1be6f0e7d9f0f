import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import type { ServerPct, SetAsideLocal } from './setAside';

// The percentage is the business's; the other choices are those of a member on this phone.

const SERVER_MS = 8000;

const StoredChoices = z.object({
  pct: z.number().nullable().catch(null),
  pctDirty: z.boolean().catch(false),
  remindersOn: z.boolean().catch(false),
  includeCrewEstimate: z.boolean().catch(true),
});

export const setAsideStorageKey = (businessId: string, userId: string): string =>
  `taxSetAside:v1:${businessId}:${userId}`;

/** Choices that can't be read get their defaults. */
export async function readSetAsideLocal(businessId: string, userId: string): Promise<SetAsideLocal> {
  try {
    const text = await storage.get(setAsideStorageKey(businessId, userId));
    return StoredChoices.parse(JSON.parse(text ?? '{}'));
  } catch {
    return StoredChoices.parse({});
  }
}

/** Returns all choices, even if the phone couldn't store them. */
export const writeSetAsideLocal = (
  businessId: string,
  userId: string,
  patch: Partial<SetAsideLocal>,
): Promise<SetAsideLocal> => {
  const key = setAsideStorageKey(businessId, userId);
  // One after another, or two changes at the same time would lose one of them.
  return exclusively(key, async () => {
    const choices = { ...(await readSetAsideLocal(businessId, userId)), ...patch };
    await storage.set(key, JSON.stringify(choices)).catch(() => {});
    return choices;
  });
};

export async function readServerPct(businessId: string): Promise<ServerPct> {
  try {
    const row = await dataOf(
      getClient().from('tax_set_aside_settings').select('pct').eq('business_id', businessId).maybeSingle(),
      SERVER_MS,
    );
    return row ? { kind: 'row', pct: row.pct } : { kind: 'none' };
  } catch {
    return { kind: 'unavailable' };
  }
}

/** Returns whether the backend has confirmed the percentage. */
export async function writeServerPct(businessId: string, pct: number | null): Promise<boolean> {
  try {
    await dataOf(
      getClient()
        .from('tax_set_aside_settings')
        .upsert({ business_id: businessId, pct, updated_at: new Date().toISOString() }),
      SERVER_MS,
    );
    return true;
  } catch {
    return false;
  }
}
