import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { aJob, anInvoice } from '../../../tests/support/records';
import { fetchQuoteVisits } from './quoteVisits';

const backend = freshBackend();
freshPhone(backend);

test("a quote's site visit is the next one to come, else the last one that was done", async () => {
  const quotes = [1, 2].map(() => anInvoice({ type: 'quote', status: 'draft' }));
  const [again, visited] = quotes.map(({ id }) => id) as [string, string];
  await backend.insert('invoices', quotes);
  const doneOn = (day: string) =>
    ({ status: 'completed', completed_at: new Date(`${day}T23:30`).toISOString() }) as const;
  await backend.insert('jobs', [
    aJob({ price: 0, quote_visit_id: again, ...doneOn('2025-01-07') }),
    aJob({ price: 0, quote_visit_id: again, scheduled_date: '2025-02-03' }),
    aJob({ price: 0, quote_visit_id: again, scheduled_date: '2025-02-01', archived: true }),
    aJob({ price: 0, quote_visit_id: visited, ...doneOn('2025-01-09') }),
    aJob({ price: 0, quote_visit_id: visited, ...doneOn('2025-01-08') }),
  ]);
  const { visits } = await fetchQuoteVisits(people.owner.id, [again, visited]);
  expect(visits.get(again)).toMatchObject({ state: 'booked', date: '2025-02-03' });
  expect(visits.get(visited)).toMatchObject({ state: 'visited', date: '2025-01-09' });
});
