/*
 * Measures how the time for planning a frequency change, and for reading its book through the API,
 * grows with the number of series. Each size is filled into its own region, so that one book can't
 * contain the other's series. Inserting, analysing and a first checked read come before the
 * measuring, so they don't count.
 */
import { expect, test } from 'vitest';
import { day } from '../../../supabase/tests/visits.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { aClient, aJob } from '../../../tests/support/records.ts';
import { planChange } from './planChange';
import type { FrequencyChangeBook } from './types';

const backend = freshBackend();

/** Fills a region's business with fortnightly series that were done once. Returns the functions to measure. */
async function bookOf(count: number, region: 'AU' | 'UK') {
  const clients = Array.from({ length: count }, () => aClient());
  // The visits were done 1 to 12 days ago, so a fortnight later falls 2 to 13 days ahead.
  const firsts = clients.map(({ id }, index) =>
    aJob({
      client_id: id,
      frequency: 'Fortnightly',
      status: 'completed',
      scheduled_date: day(-1 - (index % 12)),
    }),
  );
  await backend.insert('clients', clients, region);
  await backend.insert('jobs', firsts, region);
  // Refreshes the query planner's statistics after the bulk insert. With stale ones, the measured
  // query could run on a poor plan.
  await backend.regions[region].db.query('analyze');
  const app = await backend.clientFor('owner', region);
  const read = async () => (await app.rpc('frequency_change_candidates').throwOnError()).data as unknown;
  const book = (await read()) as FrequencyChangeBook;
  expect(book.candidates).toHaveLength(count);
  const plan = () => void planChange(book, book.candidates, 'Monthly (4w)', 'fit', book.business_id);
  return { read, plan };
}

// Ten times the series should take at most 15 times as long.
test('a frequency change', { timeout: 180_000 }, async ({ bench }) => {
  const few = await bookOf(50, 'AU');
  const many = await bookOf(500, 'UK');
  await bench.compare(bench('planning 50 series', few.plan), bench('planning 500 series', many.plan));
  await bench.compare(bench('the book of 50 series', few.read), bench('the book of 500 series', many.read), {
    iterations: 8,
    warmupIterations: 2,
  });
});
