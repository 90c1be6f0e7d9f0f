import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import type { Database } from '@/core/database';
import { settings } from '@/core/settings';
import { storage } from '@/platform/storage';

let client: SupabaseClient<Database> | undefined;

export function getClient(): SupabaseClient<Database> {
  if (client) return client;
  const { url, anonKey } = settings.AU();
  client = createClient<Database>(url, anonKey, {
    auth: {
      storage: { getItem: storage.get, setItem: storage.set, removeItem: storage.remove },
      detectSessionInUrl: false,
    },
    // Without a network, its own retries would make each read take 7 s.
    db: { retry: false },
  });
  return client;
}
