import type { SupabaseClient } from '@supabase/supabase-js';
import { Refusal } from './answer.ts';

/** Counts what `subject` does, and refuses it when they did it `most` times within the last minutes. */
export async function limit(
  server: SupabaseClient,
  { kind, subject, most, minutes }: { kind: string; subject: string; most: number; minutes: number },
): Promise<void> {
  const hits = () => server.from('rate_hits');
  const before = new Date(Date.now() - minutes * 60_000).toISOString();
  await hits().delete().match({ kind, subject }).lt('created_at', before).throwOnError();
  // Counted after it was added, so that nothing slips through when many come at once.
  await hits().insert({ kind, subject }).throwOnError();
  const { count } = await hits()
    .select('*', { count: 'exact', head: true })
    .match({ kind, subject })
    .throwOnError();
  if (count! > most) throw new Refusal('rate_limit');
}
