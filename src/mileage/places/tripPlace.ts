import type { MapPoint } from '@/scheduling/mapPoint';

/** One end of a trip while it is added or edited */
export interface TripPlace {
  /** Empty while none is chosen */
  label: string;
  /** Null if the position is unknown */
  point: MapPoint | null;
  clientName?: string;
}

export const EMPTY_PLACE: TripPlace = { label: '', point: null };

export interface PickerClient {
  id: string;
  name: string;
  address_text: string | null;
  lat: number | null;
  lng: number | null;
}

export function clientPlace({ name, address_text, lat, lng }: PickerClient): TripPlace {
  const clientName = name.trim();
  const address = address_text?.trim();
  return {
    label: address ? `${clientName}, ${address}` : clientName,
    point: lat === null || lng === null ? null : { lat, lng },
    clientName,
  };
}
