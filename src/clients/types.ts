import type { Database } from '@/core/database';

export type Client = Database['public']['Tables']['clients']['Row'];

/** A client as the phone has it: one saved without a network lacks what the backend adds, and is `_dirty`. */
export type SavedClient = Pick<Client, 'id' | 'name'> & Partial<Client> & { _dirty?: boolean };

/** An entry of a client's `phones`. Stored ones may have further keys, or lack the label. */
export type ClientPhone = {
  label?: string;
  phone: string;
  is_default: boolean;
  use_whatsapp: boolean;
};

export interface ClientAddress {
  address_text: string | null;
  lat: number | null;
  lng: number | null;
}
