/*
 * Tests the way from a seasonal plan or a saved draft through the form to the contract's terms.
 * Most cases build a form with newForm or formOfDraft, edit it with changeForm and check what
 * templateTerms or priceSummary makes of it. They share one business, client and plan; variants
 * are spread copies, so no case alters the records of another. Country and language are global
 * settings, hence the hooks that set or reset them around each test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { setLookupLanguage } from '@/i18n/messages';
import { termsFromPlan } from '../../../../supabase/functions/_shared/contracts/terms';
import { aClient, aContract, aSeasonalPlan } from '../../../../tests/support/records';
import { toContractRow } from '../contractRow';
import { changeForm, formOfDraft, newForm, priceSummary, templateTerms, cleanPriceText } from './form';

const party = { name: 'Dana’s Lawns', address: '1 Congress Ave, Austin, TX', email: null, phone: null };
/**
 * No tax registration, so prices stay as typed unless a case brings its own taxes.
 */
const business = { party, taxes: { country: 'US' } };
const client = aClient({ name: 'Gil Park', address_text: '16 Elm St, Austin, TX 78701' });

/** Ten weekly visits, paid in two bills. */
const plan = aSeasonalPlan({
  client_id: client.id,
  service_type: 'Mowing',
  start_date: '2026-03-02',
  total_visits: 10,
  total_payments: 2,
  monthly_amount_cents: 22_500,
  season_total_cents: 45_000,
});
/**
 * What the plan itself yields, as the yardstick for linked contracts and for drafts made from
 * them.
 */
const planned = termsFromPlan(plan)!;
const subject = { business, client, plan };
/**
 * The same people without a plan, so that schedule and price come from the form's fields.
 */
const withoutPlan = { ...subject, plan: null };

beforeEach(() => setCachedCountry('US'));
// One test switches to Spanish; resetting here keeps the later ones in English even if that test
// fails.
afterEach(() => setLookupLanguage('en'));

// A comma counts as a decimal point in "12,50" but as a thousands separator in "1,200". Text that
// isn't a number, such as "1.2.3", must give 0 and not a guess.
test.each([
  ['12.5', 1250],
  ['40.00', 4000],
  ['12,50', 1250], // from a keypad without a point
  ['1,200', 120_000],
  ['$1,200.50', 120_050],
  ['', 0],
  ['.', 0],
  ['1.2.3', 0],
])('the price "%s" is %i cents', (typed, priceCents) => {
  const form = changeForm(newForm(withoutPlan), { price: cleanPriceText(typed) });
  expect(templateTerms(form, withoutPlan).priceCents).toBe(priceCents);
});

// The default length of 6 months gives 6 × $40.00 = $240.00. For visits, 2026-03-02 to 2026-09-01
// spans 183 days, and weekly visits on days 0, 7 and so on up to 182 make 27.
test.each([
  ['per_month', '$40.00 a month × 6 payments = $240.00'],
  ['per_visit', '$40.00 a visit · about 27 visits'],
] as const)('without a plan the price %s adds up over the whole length', (priceBasis, summary) => {
  const blank = newForm(withoutPlan);
  expect(priceSummary(templateTerms(blank, withoutPlan))).toBe('');
  // The start date is fixed because a form without a plan starts on the current day, which would
  // let the number of visits vary.
  const form = changeForm(blank, { startDate: '2026-03-02', price: '40', priceBasis });
  expect(priceSummary(templateTerms(form, withoutPlan))).toBe(summary);
});

// On 4500 cents, 8% and 1% add 405 and give 4905. The client's own 10% replaces the 8% but not the
// second tax: 11% adds 495 and gives 4995.
test.each([
  ['not registered for tax', {}, null, 4500],
  ['with two taxes', { is_gst_registered: true }, null, 4905],
  ['for a client with a rate of their own', { is_gst_registered: true }, 10, 4995],
])(
  'a price for no season is that of its invoices, %s',
  (_case, registered, custom_tax_rate, invoicedCents) => {
    // The rates are there in each case; without the registration they must have no effect.
    const taxes = {
      country: 'US',
      custom_tax_rate: 8,
      secondary_tax_label: 'City',
      secondary_tax_rate: 1,
      ...registered,
    };
    const taxed = { ...withoutPlan, business: { party, taxes }, client: { ...client, custom_tax_rate } };
    for (const priceBasis of ['per_visit', 'per_month'] as const) {
      const form = changeForm(newForm(taxed), { price: '45', priceBasis });
      expect(templateTerms(form, taxed)).toMatchObject({ priceCents: 4500, invoicedCents });
    }
    const season = { ...taxed, plan };
    // Terms from a plan bring their own total, so a second taxed amount must not appear beside it.
    expect(templateTerms(newForm(season), season)).not.toHaveProperty('invoicedCents');
  },
);

test('linked to its plan a contract says what is billed; unlinked, what the user chooses', () => {
  const linked = newForm(subject);
  expect(templateTerms(linked, subject)).toMatchObject({ ...planned, serviceDescription: 'Mowing' });
  // Start and price stay, as newForm had copied them from the plan into the fields. The end is now
  // counted from the form's 6 months, and the plan's payments and visits no longer apply.
  const unlinked = changeForm(linked, { isLinked: false });
  expect(templateTerms(unlinked, subject)).toMatchObject({
    startDate: '2026-03-02',
    endDate: '2026-09-01',
    priceCents: 22_500,
    payments: null,
    includedVisits: null,
  });
  // A frequency that can't be read prevents linking and leaves the price empty, but the service is
  // still taken over.
  const unreadable = { ...subject, plan: { ...plan, frequency: 'Now and then' } };
  expect(newForm(unreadable)).toMatchObject({
    isLinked: false,
    frequency: 'Weekly',
    service: 'Mowing',
    price: '',
  });
});

/**
 * A draft with the linked plan's terms, saved under the given plan id; only that id decides
 * whether it opens linked.
 */
const draftOf = (seasonal_plan_id: string | null) =>
  toContractRow(
    aContract({
      client_id: client.id,
      seasonal_plan_id,
      terms: { ...templateTerms(newForm(subject), subject) } as never,
    }),
  )!;

test.each([
  ['an offer, which isn’t booked', null],
  ['an earlier season', 'another plan'],
])('a typo mended in the draft for %s leaves its schedule and price', (_case, planId) => {
  const form = formOfDraft(draftOf(planId), subject)!;
  expect(form.isLinked).toBe(false);
  // Passing the same frequency again must not count as a change of schedule.
  const mended = changeForm(form, { service: 'Mowing and edging', frequency: form.frequency });
  const terms = templateTerms(mended, subject);
  expect(terms).toMatchObject({ ...planned, serviceDescription: 'Mowing and edging' });
  expect(terms).not.toHaveProperty('invoicedCents');

  // A new price does count, so the draft's payments are dropped along with its old price.
  const dearer = changeForm(mended, { price: '250' });
  expect(templateTerms(dearer, subject)).toMatchObject({ priceCents: 25_000, payments: null });
});

test('the draft for this plan opens linked, and follows what the plan bills now', () => {
  const form = formOfDraft(draftOf(plan.id), subject)!;
  expect(form).toMatchObject({ isLinked: true, price: '225.00', months: 3 });
  // The plan became dearer after the draft was saved; being linked, the contract must follow the
  // plan and not the draft's 22,500 cents.
  const dearer = { ...plan, monthly_amount_cents: 25_000, season_total_cents: 50_000 };
  expect(templateTerms(form, { ...subject, plan: dearer }).priceCents).toBe(25_000);
  const foreign = toContractRow({ ...aContract({ client_id: client.id }), terms: { template: 'uk_v1' } })!;
  expect(formOfDraft(foreign, subject)).toBeNull();
});

test('a new contract speaks the app’s language, and names no state when address and client disagree', () => {
  setLookupLanguage('es');
  const form = newForm(subject);
  expect(form.language).toBe('es');
  expect(templateTerms(form, subject).client).toMatchObject({ name: 'Gil Park', state: 'TX' });
  // The address says TX and the client record CA, so neither is used.
  const moved = { ...subject, client: { ...client, state: 'CA' } };
  expect(templateTerms(form, moved).client.state).toBeNull();
});

// In the last address CT abbreviates Court but is also Connecticut's code; the expected state is
// null.
test.each([
  ['16 Elm St, Austin TX 78701', 'TX'],
  ['16 Elm St, Columbus OH 43004-1234, United States', 'OH'],
  ['16 Elm St, Austin, TX 78701', 'TX'],
  ['Rear flat, 16 ELM CT 78701', null],
])('the work at "%s" is done in %s', (address, state) => {
  const form = changeForm(newForm(withoutPlan), { address });
  expect(templateTerms(form, withoutPlan).client).toMatchObject({ address, state });
});
