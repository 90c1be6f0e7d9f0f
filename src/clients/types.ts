import type { Database } from '@/core/database';

export type Client = Database['public']['Tables']['clients']['Row'];

/** A client on the phone. `_dirty` means unsent changes. Before a new client is sent, some columns are missing. */
export type SavedClient = Pick<Client, 'id' | 'name'> & Partial<Client> & { _dirty?: boolean };

/** An entry of a client's `phones`. Stored ones may have further keys, lack the label, or be plain texts. */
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
