import { createClient } from '@supabase/supabase-js';
import type { Database } from '@/core/database';
import { setGuestOf } from '@/core/identity';
import { type RegionConfig, replaceClient } from './state';

interface Business {
  id: string;
  country: string | null;
  tzid: string | null;
}

/**
 * Lets the app's own code read a business for somebody who is no member, by a session of our site. `onRefused` is called
 * when the backend refuses them, or does so from now on.
 */
export function readAsGuest(
  { region, url, anonKey }: RegionConfig,
  { id, country, tzid }: Business,
  session: Record<string, string>,
  onRefused: () => void,
): void {
  async function fetchAsGuest(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    const response = await fetch(input, init);
    if (!response.ok && (await response.clone().text()).includes('Access denied')) onRefused();
    return response;
  }
  const client = createClient<Database>(url, anonKey, {
    db: { retry: false },
    auth: { persistSession: false, autoRefreshToken: false, detectSessionInUrl: false },
    global: { headers: { ...session, 'x-site-business': id }, fetch: fetchAsGuest },
  });
  replaceClient(client, region);
  setGuestOf({ businessId: id, country, tzid });
}
