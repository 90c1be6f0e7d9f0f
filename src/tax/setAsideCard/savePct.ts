import { exclusively } from '@/platform/lock';
import { writeServerPct, writeSetAsideLocal } from '../setAsideStore';

let newest = 0;

/**
 * Keeps the owner's percentage on the phone, then for the whole business. The backend gets one after another, so
 * that the last choice wins there too. Until it has that one, the phone keeps it marked as unsent.
 */
export async function savePct(businessId: string, userId: string, pct: number | null): Promise<void> {
  const save = ++newest;
  const isNewest = () => save === newest;
  await writeSetAsideLocal(businessId, userId, { pct, pctDirty: true });
  await exclusively(`taxSetAside:${businessId}`, async () => {
    if (isNewest() && (await writeServerPct(businessId, pct)) && isNewest()) {
      await writeSetAsideLocal(businessId, userId, { pctDirty: false });
    }
  });
}
