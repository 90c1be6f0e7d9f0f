import { readClientProperties } from '@/clients/properties/properties';
import { selectedProperty } from './derived';
import type { Wizard } from './types';

/**
 * Whether the work's address couldn't be loaded. Work that is booked again, or from a quote, may be at a further
 * address.
 */
export function isPlaceUnread(w: Wizard): boolean {
  const { client, selectedLocationId } = w.store.get();
  return !!client && !!selectedLocationId && !selectedProperty(w) && !w.props.jobToReschedule;
}

/** Throws on failure: otherwise the work would be booked at the client's main address. */
export async function readChosenPlace({ store }: Wizard): Promise<void> {
  const { client, selectedLocationId } = store.get();
  store.set({ properties: await readClientProperties(client!.id, selectedLocationId) });
}
