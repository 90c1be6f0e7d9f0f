import { expect, test } from 'vitest';
import { aClient, aJob, anInvoice, aSeasonalPlan, seasonalTerms } from '../../tests/support/records';
import { billSchedule, buildAgreements, groupAgreements, isOverdueBill, summarize } from './agreements';

const today = '2026-03-16';
const client = aClient();

type Rows = Parameters<typeof buildAgreements>[0];
const build = (rows: Partial<Rows>) =>
  buildAgreements({
    quotes: [],
    plans: [],
    bills: [],
    visits: [],
    clients: { [client.id]: client },
    today,
    ...rows,
  });

type Plan = ReturnType<typeof aSeasonalPlan>;
const plan = (fields: Partial<Plan> = {}) =>
  aSeasonalPlan({ client_id: client.id, root_job_id: 'first', start_date: '2026-02-02', ...fields });

const terms = seasonalTerms();
const offer = (fields: Partial<ReturnType<typeof anInvoice>> = {}) =>
  anInvoice({ type: 'quote', client_id: client.id, quote_meta: terms, ...fields });

test('a bill that was declined before it was due counts as overdue', () => {
  expect(isOverdueBill(anInvoice({ status: 'failed', due_date: '2026-04-01' }), today)).toBe(true);
});

const late = { due_date: '2026-03-01' };

test.each([
  ['cancelled', { billing_status: 'cancelled' }, ['pending'], [late], 'ended', 'cancelled'],
  [
    'all billed and done',
    { billing_status: 'completed', visits_completed: 4 },
    ['pending'],
    [],
    'ended',
    'finished',
  ],
  [
    'all billed, the rest skipped',
    { billing_status: 'completed' },
    ['completed', 'skipped'],
    [],
    'ended',
    'finished',
  ],
  [
    'all billed, with a visit to come',
    { billing_status: 'completed' },
    ['completed', 'pending'],
    [],
    'active',
    null,
  ],
  ['not booked, and a bill is late', { root_job_id: null }, [], [late], 'book', null],
  ['running, and a bill is late', {}, ['pending'], [late], 'attention', null],
  ['running, and the late bill is void', {}, ['pending'], [{ ...late, status: 'void' }], 'active', null],
] as const)('a plan that is %s', (_case, fields, visits, bills, stage, endedReason) => {
  const season = plan(fields);
  const seasonal_plan_id = season.id;
  const agreements = build({
    plans: [season],
    visits: visits.map((status) => aJob({ status, seasonal_plan_id })),
    bills: bills.map((bill) => anInvoice({ ...bill, seasonal_plan_id })),
  });
  expect(agreements).toMatchObject([{ stage, endedReason }]);
});

test.each([
  ['draft', null, 'draft', null],
  ['sent', null, 'sent', null],
  ['sent', '2026-03-10T08:00:00Z', 'book', null],
  ['void', '2026-03-10T08:00:00Z', 'ended', 'withdrawn'],
] as const)('an offer that is %s, accepted %s, is %s', (status, accepted_at, stage, endedReason) => {
  expect(build({ quotes: [offer({ status, accepted_at })] })).toMatchObject([
    { stage, endedReason, endDate: '2026-06-08', nextBillingDate: stage === 'ended' ? null : '2026-04-15' },
  ]);
});

test.each([
  ['its client has saved no card', null, null],
  ['the card may pay the monthly bill', { max_amount_cents: 24_000 }, 'on'],
  ['the card has no limit', { max_amount_cents: null }, 'on'],
  ['the bill is a cent above the limit', { max_amount_cents: 23_999 }, 'over_limit'],
  ['the card is paused too', { max_amount_cents: 23_999, autopay_state: 'paused' }, 'paused'],
  ['no bill is left to go out', { max_amount_cents: 23_999 }, 'on', { billing_status: 'completed' }],
] as const)('AutoPay of a season, when %s', (_case, card, autoPay, fields?) => {
  const savedPayments = card ? [{ client_id: client.id, autopay_state: 'on', ...card }] : [];
  const plans = [plan({ monthly_amount_cents: 24_000, ...fields })];
  expect(build({ plans, savedPayments })).toMatchObject([{ autoPay }]);
});

test('an offer with a plan, without a client or with terms that don’t add up is no agreement of its own', () => {
  const origin = offer({
    invoice_number: 12,
    accepted_at: '2026-03-10T08:00:00Z',
    invoice_note: 'Edges too',
  });
  const season = plan({ origin_quote_id: origin.id });
  const damaged = offer({ quote_meta: { ...terms, total_payments: 3 } });
  const agreements = build({ quotes: [origin, offer({ client_id: null }), damaged], plans: [season] });
  expect(agreements).toMatchObject([
    {
      key: season.id,
      quoteId: origin.id,
      quoteNumber: 12,
      notes: 'Edges too',
      since: origin.accepted_at,
      client,
    },
  ]);
});

test('a plan has its own bills and visits in order, and counts the visits that it has not counted yet', () => {
  const season = plan({ visits_completed: 1, next_billing_date: '2026-04-01' });
  const other = plan();
  const visit = (scheduled_date: string, status: 'pending' | 'completed', { id } = season) =>
    aJob({ seasonal_plan_id: id, scheduled_date, status });
  const bill = (installment_number: number | null, issue_date: string) =>
    anInvoice({
      seasonal_plan_id: season.id,
      installment_number,
      issue_date,
      due_date: null,
      status: 'paid',
    });
  const visits = [
    visit('2026-03-23', 'pending'),
    visit('2026-03-02', 'completed'),
    visit(today, 'pending'),
    visit('2026-03-09', 'pending'),
    visit('2026-02-23', 'completed'),
    visit('2026-03-17', 'completed', other),
  ];
  const bills = [
    bill(null, '2026-03-05'),
    bill(null, '2026-03-04'),
    bill(2, '2026-03-01'),
    bill(1, '2026-03-02'),
  ];
  const agreement = build({ plans: [season, other], visits, bills }).find(({ key }) => key === season.id)!;
  expect(agreement.visits).toEqual([4, 1, 3, 2, 0].map((index) => visits[index]));
  expect(agreement.bills).toEqual([3, 2, 1, 0].map((index) => bills[index]));
  expect(agreement).toMatchObject({
    visitsCompleted: 2,
    paidBills: 4,
    nextVisit: { id: visits[2]!.id },
    lastVisit: { id: visits[1]!.id },
    nextBillingDate: '2026-04-01',
  });
});

test('what needs the owner comes first, then by the start; what has ended comes last, the newest first', () => {
  const overdue = plan({ start_date: '2026-06-01' });
  const ended = { billing_status: 'cancelled' } as const;
  const plans = [
    plan({ ...ended, id: 'ended in May', start_date: '2026-01-01', created_at: '2026-05-01' }),
    plan({ id: 'from February', start_date: '2026-02-01' }),
    plan({ ...ended, id: 'ended in June', start_date: '2026-03-01', created_at: '2026-06-01' }),
    plan({ id: 'from January, older', start_date: '2026-01-05', created_at: '2026-01-01' }),
    plan({ id: 'from January, newer', start_date: '2026-01-05', created_at: '2026-01-02' }),
    plan({ id: 'to book', start_date: '2026-03-01', root_job_id: null }),
    { ...overdue, id: 'overdue' },
  ];
  const bills = [anInvoice({ ...late, seasonal_plan_id: 'overdue' })];
  const agreements = build({ plans, bills });
  expect(agreements.map(({ key }) => key)).toEqual([
    'overdue',
    'to book',
    'from January, newer',
    'from January, older',
    'from February',
    'ended in June',
    'ended in May',
  ]);
  expect(groupAgreements(agreements).map(({ section, data }) => [section, data.length])).toEqual([
    ['needs', 2],
    ['active', 3],
    ['ended', 2],
  ]);
});

test('the totals: a season to book counts, but bills nothing yet', () => {
  const amounts = { season_total_cents: 30_000, monthly_amount_cents: 10_000 };
  const agreements = build({
    quotes: [offer({ accepted_at: '2026-03-10T08:00:00Z' }), offer()],
    plans: [
      plan({ ...amounts, billing_status: 'processing' }),
      plan({ ...amounts, billing_status: 'cancelled' }),
    ],
  });
  expect(summarize(agreements)).toEqual({
    running: 2,
    monthlyCents: 10_000,
    seasonCents: 75_000,
  });
});

test('issued bills without a number get one, and the last bill to come takes the rest', () => {
  const season = plan({
    season_total_cents: 10_000,
    monthly_amount_cents: 3334,
    total_payments: 3,
    payments_made: 1,
    amount_billed_cents: 3334,
    next_billing_date: '2026-02-15',
    billing_day: 15,
  });
  const bills = [3, null, null].map((installment_number) =>
    anInvoice({ seasonal_plan_id: season.id, installment_number }),
  );
  const [agreement] = build({ plans: [season], bills });
  expect(billSchedule(agreement!)).toMatchObject([
    { kind: 'issued', number: 3 },
    { kind: 'issued', number: 4 },
    { kind: 'issued', number: 5 },
    { kind: 'upcoming', number: 2, date: '2026-02-15', amountCents: 3334 },
    { kind: 'upcoming', number: 3, date: '2026-03-15', amountCents: 3332 },
  ]);
  expect(billSchedule({ ...agreement!, stage: 'ended' })).toHaveLength(3);
});
