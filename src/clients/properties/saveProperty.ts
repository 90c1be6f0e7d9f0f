import { getClient } from '@/core/backend/state';
import { changesOf } from '@/core/edits';
import { dataOf, withSecondTry } from '@/core/net';
import { clearRestampDue, isRestampDue, markRestampDue } from '@/core/offline/dueRestamps';
import { writeJobsOnline } from '@/jobs/writes/writeOnline';
import { restampAllOpenJobsQuery } from '@/core/offline/restamp';
import type { ClientProperty } from './properties';
import { updateProperty, type PropertyColumns } from './propertyRows';

export type PropertyAddress = Pick<ClientProperty, 'address_text' | 'lat' | 'lng'>;

/**
 * Saves the user's changes, and copies a new address onto the property's unfinished visits. If the copying fails, the
 * next save repeats it, or the crew would drive to the old address.
 */
export async function savePropertyEdit(
  property: ClientProperty,
  businessId: string,
  address: PropertyAddress,
  columns: PropertyColumns,
): Promise<'saved' | 'visitsLeftBehind' | 'notSaved'> {
  const { id, client_id: clientId } = property;
  const changes = changesOf({ ...columns, ...address }, property);
  const isMoved = Object.keys(address).some((column) => column in changes);
  const isDue = isMoved || (await isRestampDue(id));
  // Marked before the write, which may succeed although its answer is lost.
  if (isDue) await markRestampDue(id);
  // Tried twice: after an error the user may leave, and the visits would keep the old address.
  const row = await withSecondTry(() => updateProperty({ id, businessId, clientId }, changes, property));
  if (!row) return 'notSaved';
  if (!isDue) return 'saved';

  // If somebody else has changed the address too, the user may have chosen theirs. `row` has the chosen one.
  const stored = { ...address, ...row };
  const restamp = restampAllOpenJobsQuery(getClient(), businessId, stored).eq('property_id', id);
  // The property itself is saved, however this ends.
  const isRestamped = await writeJobsOnline(
    ({ property_id }) => property_id === id,
    () => dataOf(restamp),
  ).then(
    () => true,
    () => false,
  );
  if (!isRestamped) return 'visitsLeftBehind';
  await clearRestampDue(id);
  return 'saved';
}
