import type { SupabaseClient } from '@supabase/supabase-js';
import { Refusal } from './answer.ts';

interface Limit {
  kind: string;
  subject: string;
  most: number;
  minutes: number;
  /** For how many this one counts. */
  times?: number;
  /** Tells the app that the limit is reached. */
  code?: string;
}

/**
 * Counts what `subject` does, and refuses it when they did it `most` times within the last minutes. What
 * was refused doesn't count. Answers how to take this one back.
 */
export async function limit(
  server: SupabaseClient,
  { kind, subject, most, minutes, times = 1, code = 'rate_limit' }: Limit,
): Promise<() => Promise<void>> {
  const hits = () => server.from('rate_hits');
  const before = new Date(Date.now() - minutes * 60_000).toISOString();
  await hits().delete().match({ kind, subject }).lt('created_at', before).throwOnError();
  // Counted after it was added, so that nothing slips through when many come at once.
  const { data: hit } = await hits().insert({ kind, subject, times }).select('id').single().throwOnError();
  const takeBack = async () => {
    await hits().delete().eq('id', hit.id).throwOnError();
  };
  const { data: recent } = await hits().select('times').match({ kind, subject }).throwOnError();
  if (recent.reduce((sum, row) => sum + row.times, 0) > most) {
    await takeBack();
    throw new Refusal(code);
  }
  return takeBack;
}

/** The network address that the hosted service saw. */
export const addressOf = (request: Request): string | null => request.headers.get('cf-connecting-ip');

/** The subject for a caller without a session. A whole crew, or a phone company's customers, may share it. */
export const senderOf = (request: Request): string => addressOf(request) ?? 'unknown';
