/*
 * Tests what happens when a member deletes a visit of a season that is still billed, and chooses
 * to end the season. Before each test a plan with two visits is set up, and a dialog host is
 * registered that records the questions and answers them. Tests put a change into `whileAsked` to
 * let something happen between the question and its answer. Results are read from the toasts, the
 * recorded questions and the visits left in the backend.
 */
import { beforeEach, expect, test } from 'vitest';
import { __registerDialogHost, type DialogRequest } from '@/core/dialogs';
import { day, visitsOf } from '../../../supabase/tests/visits';
import { freshBackend } from '../../../tests/support/backend';
import { setOnline } from '../../../tests/support/network';
import { freshPhone } from '../../../tests/support/freshPhone';
import { aClient, aJob, aSeasonalPlan } from '../../../tests/support/records';
import { writeJob } from '../writes/writeJob';
import { billingSeasonForJob, offerSkipOrEndSeason } from './billingSeason';

const backend = freshBackend();
const phone = freshPhone(backend);

type Visit = Awaited<ReturnType<typeof phone.job>>;
type State = ReturnType<typeof aSeasonalPlan>['billing_status'];

let visit: Visit;
let questions: DialogRequest[];
/**
 * Runs while the confirmation is open, after the season's summary was read and before the member's
 * yes.
 */
let whileAsked: () => Promise<unknown>;

/** A season with two coming visits. The user chooses to end it. */
beforeEach(async () => {
  const client = aClient({ name: 'Ada Fern' });
  // The 1050 cents appear as $10.50 in the question.
  const plan = aSeasonalPlan({ client_id: client.id, amount_billed_cents: 1050 });
  await backend.insert('clients', [client]);
  await backend.insert('seasonal_plans', [plan]);
  const ofPlan = { client_id: client.id, seasonal_plan_id: plan.id };
  visit = await phone.job({ ...ofPlan, scheduled_date: day(0) });
  await backend.insert('jobs', [aJob({ ...ofPlan, scheduled_date: day(7) })]);

  questions = [];
  whileAsked = async () => {};
  __registerDialogHost(async (question) => {
    questions.push(question);
    // 1 is the index of "end the season" among the two choices. The confirmation that follows is
    // answered with true, so it is `questions[1]`.
    if (question.kind === 'choose') return 1;
    await whileAsked();
    return true;
  });
});

const endSeason = async () => (await offerSkipOrEndSeason(visit, visit.user_id, 'Ada Fern'))?.outcome;
const left = async () => (await visitsOf(backend.regions.AU.db, visit.client_id)).length;
const setState = (state: State) =>
  backend.regions.AU.db.query('update seasonal_plans set billing_status = $2 where id = $1', [
    visit.seasonal_plan_id,
    state,
  ]);

test('the season ends as it was shown, with what waited on the phone', async () => {
  // The skip waits in the phone's queue when the season is ended. The question must count it
  // already: of the two visits one is skipped and one is left to remove. Afterwards one visit
  // remains.
  setOnline(false);
  expect(await writeJob({ id: visit.id, patch: { status: 'skipped' } })).toBe('queued');
  setOnline(true);

  expect(await endSeason()).toBe('ended');
  expect(questions[1]).toMatchObject({
    message: expect.stringMatching(
      /^0 of 4 visits done · 1 skipped · \$10.50 billed so far · 1 visit left · 1 unbilled visit will be removed\n\n.* Ada may have been billed for more or fewer visits .*\n\n.* to Ada\./,
    ),
  });
  expect(phone.toasts).toEqual(['Seasonal ended']);
  expect(await left()).toBe(1);
  expect(await billingSeasonForJob(visit)).toBeNull();
});

test('before the first bill the question says what the finished visits are worth', async () => {
  const { db } = backend.regions.AU;
  // With nothing billed, the question gives the value of the finished visits instead, here one
  // visit at $45. The lookahead uses [^] to search across line breaks, so the text about visits
  // billed too often or too rarely can't appear in a later paragraph either.
  await db.query('update seasonal_plans set amount_billed_cents = 0 where id = $1', [visit.seasonal_plan_id]);
  await db.query(
    `update jobs set status = 'completed', payment_status = 'prepaid', price = 45 where id = $1`,
    [visit.id],
  );
  expect(await endSeason()).toBe('ended');
  expect(questions[1]).toMatchObject({
    message: expect.stringMatching(/The finished visits are worth \$45,(?![^]*may have been billed)/),
  });
});

test.each([
  ['a visit was done', () => phone.elsewhere(visit.id, { status: 'completed' }), /totals changed/],
  ['it was ended', () => setState('cancelled'), /already ended/],
  ['a bill began to be charged', () => setState('processing'), /Billing is in progress/],
  [
    'the signal went',
    async () => backend.faults.next({ path: /confirm_cancel/ }, 'cut', { times: Infinity }),
    /Failed to cancel/,
  ],
])('nothing ends when %s while the member was asked', async (_case, change, expected) => {
  // The change comes after the summary was shown, so the confirmed figures or state no longer
  // hold. Ending must fail with one toast, and both visits must stay.
  whileAsked = change;
  expect(await endSeason()).toBe('failed');
  expect(phone.toasts).toEqual([expect.stringMatching(expected)]);
  expect(await left()).toBe(2);
});

test('nobody is asked while a bill is charged, or when the season can’t be read', async () => {
  // The first attempt meets a running bill, the second a summary that can't be read. Both stop
  // after the choice, so no confirmation is recorded and the outcome is "cancelled", not "failed".
  await setState('processing');
  expect(await endSeason()).toBe('cancelled');
  backend.faults.next({ path: /seasonal_plan_summary/ }, { status: 400 });
  expect(await endSeason()).toBe('cancelled');
  expect(phone.toasts).toEqual([
    expect.stringMatching('Billing is in progress'),
    expect.stringMatching('Check your connection'),
  ]);
  expect(questions.map(({ kind }) => kind)).toEqual(['choose', 'choose']);
});

test('a season whose state is unknown counts as billing', async () => {
  const { id, seasonal_plan_id } = visit;
  // Without `seasonal_plan_id` the visit is read first to find the plan. Only the second read, of
  // the plan's state, fails here, so the id already found is returned.
  backend.faults.next({ path: '/rest/v1/seasonal_plans' }, { status: 400 });
  expect(await billingSeasonForJob({ id })).toBe(seasonal_plan_id);
  await setState('completed');
  expect(await billingSeasonForJob({ id })).toBeNull();
});
