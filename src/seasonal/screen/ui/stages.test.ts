import { expect, test } from 'vitest';
import { setClock } from '../../../../tests/support/clock';
import { aClient, aJob, anInvoice, aSeasonalPlan } from '../../../../tests/support/records';
import { buildAgreements } from '../../agreements';
import { agreementContractSeed } from '../../contractSeed';
import { billState, visitState } from './sheet/states';
import { nameInTexts, stageLine } from './stages';

const today = '2026-03-16';
const client = aClient({ name: 'Ada Fern', invoice_name: ' ' });

function agreementOf(
  plan: Partial<ReturnType<typeof aSeasonalPlan>>,
  ...bills: Partial<ReturnType<typeof anInvoice>>[]
) {
  const row = aSeasonalPlan({ client_id: client.id, root_job_id: 'first', ...plan });
  const [agreement] = buildAgreements({
    quotes: [],
    plans: [row],
    bills: bills.map((bill) => anInvoice({ seasonal_plan_id: row.id, ...bill })),
    visits: [],
    clients: { [client.id]: client },
    today,
  });
  return { row, agreement: agreement! };
}

test.each([
  [
    'the first overdue bill was declined',
    [
      { status: 'failed', issue_date: '2026-03-02' },
      { issue_date: '2026-03-03', due_date: '2026-03-10' },
    ],
    'Payment failed on the 2 Mar bill',
  ],
  ['it is late', [{ due_date: '2026-03-01' }], 'A bill is overdue · 15 days'],
  ['it has no due date', [{ due_date: null, issue_date: '2026-02-24' }], 'A bill is overdue · 20 days'],
  ['nothing is late, and no visit is booked', [], 'Next bill 1 Apr'],
] as const)('the card’s line when %s', (_case, bills, line) => {
  setClock(`${today}T09:00[Australia/Brisbane]`);
  expect(stageLine(agreementOf({ next_billing_date: '2026-04-01' }, ...bills).agreement)).toBe(line);
});

test.each([
  ['Ada Fern', 'Ada'],
  ['12 Elm Rd', '12 Elm Rd'],
  ['', 'Client'],
])('the client "%s" is called "%s"', (name, called) => {
  expect(nameInTexts({ client: { ...client, name } })).toBe(called);
});

test.each([
  [
    'a declined bill, also after its due date',
    billState,
    anInvoice({ status: 'failed', due_date: '2026-03-01' }),
    'Payment failed',
  ],
  [
    'a bill whose money came late',
    billState,
    anInvoice({ due_date: '2026-03-01', paid_at: '2026-03-09' }),
    'Paid',
  ],
  ['a bill that is due today', billState, anInvoice({ due_date: today }), 'Due 16 Mar'],
  ['a visit of yesterday', visitState, aJob({ scheduled_date: '2026-03-15' }), 'Not done yet'],
  ['a visit of today', visitState, aJob({ scheduled_date: today }), 'Booked'],
] as [string, (row: object, today: string) => [string, string], object, string][])(
  '%s',
  (_case, state, row, text) => {
    setClock(`${today}T09:00[Australia/Brisbane]`);
    expect(state(row, today)[0]).toBe(text);
  },
);

test('a contract is written from the plan as the server has it, though one of two bills is unpaid', () => {
  const { row, agreement } = agreementOf(
    { payments_made: 2, next_billing_date: '2026-04-01' },
    { installment_number: 1, status: 'paid' },
    { installment_number: 2 },
  );
  expect(row).toMatchObject(agreementContractSeed(agreement)!);
});
