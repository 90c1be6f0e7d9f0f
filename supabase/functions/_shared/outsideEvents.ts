import type { SupabaseClient } from '@supabase/supabase-js';

/**
 * Deals with an event of another company's service, unless that was done before. It is noted only afterwards, so
 * that one that failed is taken when it comes again. Two copies can arrive together: `work` must bear that.
 */
export async function unlessSeen(
  server: SupabaseClient,
  event: { provider: string; event_ref: string },
  work: () => Promise<void>,
): Promise<void> {
  const { data: seen } = await server.from('outside_events').select('provider').match(event).throwOnError();
  if (seen.length) return;
  await work();
  await server.from('outside_events').upsert(event, { ignoreDuplicates: true }).throwOnError();
}
