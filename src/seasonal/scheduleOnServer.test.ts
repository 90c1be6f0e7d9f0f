import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import { DB_FREQUENCIES } from '@/jobs/frequencies';
import { bookSeason, refusal } from '../../supabase/tests/seasonRequest';
import { visitsOf } from '../../supabase/tests/visits';
import { freshBackend } from '../../tests/support/backend';
import { people } from '../../tests/support/people';
import { aClient } from '../../tests/support/records';
import { seasonProblem, seasonReview } from './schedule';

const backend = freshBackend();

const seasons = fc.record({
  // Days in and around a leap year, often on or next to a billing day.
  firstVisit: fc.oneof(
    fc.nat(800).map((days) => getBusinessDateOffset('2095-01-01', days)),
    fc.constantFrom('2095-12-31', '2096-01-01', '2096-01-15', '2096-01-16', '2096-01-31', '2096-02-29'),
  ),
  days: fc.oneof(fc.nat(365), fc.constantFrom(0, 14, 28, 31, 364, 365, 366)),
  frequency: fc.constantFrom(...DB_FREQUENCIES),
  visitPriceCents: fc.oneof(fc.nat(3), fc.nat(99_999)),
  billingDay: fc.constantFrom(1, 15),
});

test('the server books what the phone shows, and refuses what the phone refuses', async () => {
  const app = await backend.clientFor('owner');
  const met = new Set<string | null>();

  for (const { days, ...choices } of await fc.sample(seasons, { seed: 7, numRuns: 250 })) {
    const { firstVisit, frequency, visitPriceCents, billingDay } = choices;
    const finish = getBusinessDateOffset(firstVisit, days);
    const review = seasonReview({ ...choices, finish })!;
    const client = aClient();
    await backend.insert('clients', [client]);

    const answer = await bookSeason(app, {
      p_user_id: people.owner.id,
      p_client_id: client.id,
      p_service_type: 'Mowing',
      p_frequency: frequency,
      p_start_date: firstVisit,
      p_visit_price_cents: visitPriceCents,
      p_total_visits: review.visits,
      p_billing_day: billingDay,
      p_monthly_amount_cents: review.monthlyAmountCents,
      p_total_payments: review.totalPayments,
      p_next_billing_date: review.firstBillingDate,
      p_first_job: {
        scheduled_date: firstVisit,
        price: visitPriceCents / 100,
        duration_minutes: 30,
        end_on_date: finish,
      },
    });

    const problem = seasonProblem(review, getBusinessToday(), firstVisit, finish);
    const visits = await visitsOf(backend.regions.AU.db, client.id);
    const expected = problem
      ? { ...refusal(problem === 'too_long' ? 'season_too_long' : 'total_too_small'), visits: 0 }
      : { success: true, visits: review.visits, lastVisit: review.lastVisit };
    const booked = { ...answer, visits: visits.length, lastVisit: visits.at(-1)?.scheduled_date };
    expect(booked, JSON.stringify({ ...choices, finish })).toMatchObject(expected);
    met.add(problem);
  }
  expect(met).toEqual(new Set([null, 'too_long', 'too_small']));
}, 240_000);
