import { exclusively } from '@/platform/lock';
import { writeServerPct, writeSetAsideLocal } from '../setAsideStore';

let newest = 0;

/**
 * Stores the owner's percentage on the phone, marked as unsent, and sends it to the backend. Changes are sent one after
 * another, so that the last choice wins there too.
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
