import 'fake-indexeddb/auto';
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';
import { aJob, anInvoice } from '../../../tests/support/records.ts';
import { fetchQuoteBookings, isQuoteAlreadyBookedError, recordQuoteBooked } from './quoteBookings';

const backend = freshBackend();

test('finds the job of each quote, among more quotes than one request takes', async () => {
  const quotes = [1, 2, 3, 4].map(() => anInvoice({ type: 'quote', accepted_at: '2025-04-01T08:00:00Z' }));
  const [planned, finished, billed, dropped] = quotes.map(({ id }) => id);
  const invoice = anInvoice();
  const jobs = [
    aJob({ origin_quote_id: planned }),
    aJob({ origin_quote_id: finished, status: 'completed' }),
    aJob({ origin_quote_id: billed, invoice_id: invoice.id }),
    aJob({ origin_quote_id: dropped, archived: true }),
  ];
  await backend.insert('invoices', [...quotes, invoice]);
  await backend.insert('jobs', jobs);
  await signInApp(backend, 'owner');

  const others = Array.from({ length: 99 }, () => randomUUID());
  const { bookings } = await fetchQuoteBookings(people.owner.id, [
    planned!,
    ...others,
    finished!,
    billed!,
    dropped!,
  ]);
  expect(new Map([...bookings].map(([quote, { state }]) => [quote, state]))).toEqual(
    new Map([
      [planned, 'booked'],
      [finished, 'done'],
      [billed, 'done'],
    ]),
  );
  expect(bookings.get(planned!)).toEqual({
    state: 'booked',
    jobId: jobs[0]!.id,
    scheduledDate: '2025-01-06',
  });
});

test('records a booking on its job, once for each quote', async () => {
  const quote = anInvoice({ type: 'quote', accepted_at: '2025-04-01T08:00:00Z' });
  const [job, second] = [aJob(), aJob()];
  await backend.insert('invoices', [quote]);
  await backend.insert('jobs', [job, second]);
  await signInApp(backend, 'owner');
  const record = (jobId: string) =>
    recordQuoteBooked({ jobId, quoteId: quote.id, businessId: people.owner.id });

  await expect(record(randomUUID())).rejects.toThrow("couldn't be marked as booked");
  expect([await record(job.id), await record(job.id)]).toEqual(['linked', 'linked']);
  await expect(record(second.id)).rejects.toSatisfy(isQuoteAlreadyBookedError);
});
