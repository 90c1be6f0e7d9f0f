import type { ReanchorIntent } from '@/core/offline/steps';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import { randomUuid } from '@/platform/uuid';

export type { ReanchorIntent } from '@/core/offline/steps';

// Series that still have to follow a visit that was moved or changed.

const KEY = '@pending_reanchors';
const KEPT_MS = 72 * 60 * 60 * 1000;

type PendingReanchor = ReanchorIntent & { queuedAt: number; intentId: string };

async function readPending(): Promise<PendingReanchor[]> {
  const pending: PendingReanchor[] = JSON.parse((await storage.get(KEY)) ?? '[]');
  return pending.filter(({ queuedAt }) => queuedAt > Date.now() - KEPT_MS);
}

/** Keeps the intent until it is carried out, in place of an earlier one for the same visit. */
export const queueReanchor = (intent: ReanchorIntent): Promise<void> =>
  exclusively(KEY, async () => {
    const pending = await readPending();
    const earlier = pending.find(
      ({ businessId, jobId }) => businessId === intent.businessId && jobId === intent.jobId,
    );
    const next: PendingReanchor = {
      ...intent,
      // The visits to replace are those of the rhythm that the series still has.
      originalDate: earlier?.originalDate ?? intent.originalDate,
      queuedAt: Date.now(),
      intentId: randomUuid(),
    };
    await storage.set(KEY, JSON.stringify([...pending.filter((other) => other !== earlier), next]));
  });

/** Carries nothing out yet: the intents stay. */
export async function drainPendingReanchors(_businessId: string): Promise<void> {}
