import { createClient } from '@supabase/supabase-js';
import type { Database } from '@/core/database';
import { setGuestOf } from '@/core/identity';
import { type BackendClient, type RegionConfig, replaceBackendClient } from './state';

/** A backend client for visitors of our site who have no account. `headers` identify the visitor. */
export const guestBackendClient = (
  { url, anonKey }: RegionConfig,
  headers: Record<string, string>,
  fetch?: typeof globalThis.fetch,
): BackendClient =>
  createClient<Database>(url, anonKey, {
    db: { retry: false },
    auth: { persistSession: false, autoRefreshToken: false, detectSessionInUrl: false },
    global: { headers, fetch },
  });

interface Business {
  id: string;
  country: string | null;
  tzid: string | null;
}

/**
 * Lets the app's own code read a business for a guest. `onRefused` is called whenever the backend refuses the guest.
 */
export function enterAsGuest(
  config: RegionConfig,
  { id, country, tzid }: Business,
  session: Record<string, string>,
  onRefused: () => void,
): void {
  async function fetchAsGuest(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    const response = await fetch(input, init);
    if (!response.ok && (await response.clone().text()).includes('Access denied')) onRefused();
    return response;
  }
  replaceBackendClient(
    guestBackendClient(config, { ...session, 'x-site-business': id }, fetchAsGuest),
    config.region,
  );
  setGuestOf({ businessId: id, country, tzid });
}
