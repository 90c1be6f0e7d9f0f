import type { Server } from './clients.ts';

/**
 * Runs `work` for an event of another company's service, unless the event was handled before. If `work` fails, it runs
 * again when the service repeats the event. Two copies can arrive together, so `work` must be safe to repeat.
 */
export async function unlessSeen(
  server: Server,
  event: { provider: string; event_ref: string },
  work: () => Promise<void>,
): Promise<void> {
  const { data: seen } = await server.from('outside_events').select('provider').match(event).throwOnError();
  if (seen.length) return;
  await work();
  await server.from('outside_events').upsert(event, { ignoreDuplicates: true }).throwOnError();
}
