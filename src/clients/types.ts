import type { Database } from '@/core/database';

export type Client = Database['public']['Tables']['clients']['Row'];

/** A client on the phone. `_dirty` means unsent changes. Before a new client is sent, some columns are missing. */
export type SavedClient = Pick<Client, 'id' | 'name'> & Partial<Client> & { _dirty?: boolean };

/**
 * An entry of a client's `phones`. Stored entries may have more keys than these, lack the label, or be only the number
 * as a string.
 */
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
