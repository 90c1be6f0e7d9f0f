import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

const QUOTES_A_READ = 100;
const JOBS_A_READ = 500;

/** The jobs linked to these quotes, except archived jobs. The ids go into the URL, so they are sent in slices. */
export async function fetchJobsOfQuotes<Columns extends string>(
  businessId: string,
  link: 'origin_quote_id' | 'quote_visit_id',
  quoteIds: readonly string[],
  columns: Columns,
) {
  const slices = Array.from({ length: Math.ceil(quoteIds.length / QUOTES_A_READ) }, (_, index) =>
    quoteIds.slice(index * QUOTES_A_READ, (index + 1) * QUOTES_A_READ),
  );
  const reads = slices.map((ids) =>
    dataOf(
      getClient()
        .from('jobs')
        .select(columns)
        .eq('user_id', businessId)
        .in(link, ids)
        .eq('archived', false)
        .limit(JOBS_A_READ),
    ),
  );
  return (await Promise.all(reads)).flat();
}
