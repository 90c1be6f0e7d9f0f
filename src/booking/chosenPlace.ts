import { readClientProperties } from '@/clients/properties/properties';
import { selectedProperty } from './derived';
import type { Wizard } from './types';

/** Work that is booked again, or from a quote, may be at a further address, which a weak signal has kept from the wizard. */
export function isPlaceUnread(w: Wizard): boolean {
  const { client, selectedLocationId } = w.store.get();
  return !!client && !!selectedLocationId && !selectedProperty(w) && !w.props.jobToReschedule;
}

/** Fails without an answer: the work would else go to the client's main address. */
export async function readChosenPlace({ store }: Wizard): Promise<void> {
  const { client, selectedLocationId } = store.get();
  store.set({ properties: await readClientProperties(client!.id, selectedLocationId) });
}
