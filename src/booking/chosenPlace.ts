import { fetchClientPropertiesStrict } from '@/clients/properties/properties';
import { selectedProperty } from './derived';
import type { Wizard } from './types';

/** Whether the work is at one of the client's other addresses, and that address isn't loaded yet. */
export function isPlaceUnread(w: Wizard): boolean {
  const { client, selectedLocationId } = w.store.get();
  return !!client && !!selectedLocationId && !selectedProperty(w) && !w.props.jobToReschedule;
}

/** Throws on failure: otherwise the work would be booked at the client's main address. */
export async function loadChosenPlace({ store }: Wizard): Promise<void> {
  const { client, selectedLocationId } = store.get();
  store.set({ properties: await fetchClientPropertiesStrict(client!.id, selectedLocationId) });
}
