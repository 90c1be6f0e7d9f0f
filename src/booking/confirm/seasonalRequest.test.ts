/*
 * Checks that a season is booked once or not at all, however its request ends. `handleConfirm`
 * keeps the request on the phone while its outcome is unknown, and `recoverSeasonalBooking` later
 * settles it from a newly opened wizard or the same one. The tests compare three places: the plans
 * and visits on the server, the wizard's state, and the request stored on the phone. The second
 * group starts from a plan that already exists, which confirming must fill and not double.
 * `fake-indexeddb/auto` is imported first, so that IndexedDB exists before other modules load.
 */
import 'fake-indexeddb/auto';
import { describe, expect, test, vi } from 'vitest';
import type { Fault } from '../../../local/faults.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { bookingPhone, chooseSlot, lineOf } from '../../../tests/support/bookingPhone.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { people } from '../../../tests/support/people.ts';
import { anInvoice, aSeasonalPlan } from '../../../tests/support/records.ts';
import { getBusinessDateOffset } from '@/core/businessDay';
import { fetchClientProperties } from '@/clients/properties/properties';
import { t, type TextKey } from '@/i18n/messages';
import { visitDate } from '@/seasonal/format';
import { storage } from '@/platform/storage';
import { computeBillingSchedule } from '@/seasonal/schedule';
import { loadPendingSeasonalBooking } from '../records/pendingSeasonal';
import type { WizardState } from '../types';
import { handleConfirm } from './handleConfirm';
import { recoverSeasonalBooking } from './recovery';

const backend = freshBackend();
const phone = bookingPhone(backend);

/**
 * Serves both to aim a fault at this call and to list the calls that were made.
 */
const REQUEST = { path: '/rest/v1/rpc/create_seasonal_booking' };
const WEEKLY = { seasonal: true, frequency: 'Weekly' } as const;

/**
 * Null means that nothing is left to recover.
 */
const storedRequest = () => loadPendingSeasonalBooking(people.owner.id);
/**
 * One row for each plan, so that comparing with `[{ total_visits: 4 }]` checks the number of plans
 * and their length together.
 */
const plans = () =>
  phone.query('select total_visits from seasonal_plans where client_id = $1', phone.client.id);

/** A wizard at the review of a season with four weekly visits. */
const newSeason = (state: Partial<WizardState> = {}) =>
  phone.wizard(
    { ...WEEKLY, step: 'review', finish: getBusinessDateOffset(phone.day, 21), ...state },
    { seasonalMode: true },
  );

describe('a new season', () => {
  test('has all its visits at the chosen address', async () => {
    await phone.query(
      "insert into client_properties (user_id, client_id, address_text, lat, lng) values ($1, $2, '5 Shop Ln', -33, 151)",
      people.owner.id,
      phone.client.id,
    );
    // The address is read back through the app's own function, which gives the wizard its usual
    // form and the test its id.
    const properties = await fetchClientProperties(phone.client.id);
    const property_id = properties[0]!.id;
    const w = await newSeason({ properties, selectedLocationId: property_id });
    await handleConfirm(w);

    const visits = await phone.booked();
    // The season runs from day 0 to day 21, which makes visits on days 0, 7, 14 and 21.
    // `toMatchObject` also compares the length of an array, so a fifth visit would fail here.
    expect(visits).toMatchObject(Array.from({ length: 4 }, () => ({ property_id, lat: -33, price: 80 })));
    // One call for the whole season, with the first visit's day and id, not one call for each
    // visit.
    expect(w.told.onJobBooked.mock.calls).toEqual([[phone.day, visits[0]!.id]]);
    expect(await storedRequest()).toBeNull();
  });

  // With `lost-answer` the server has booked the season, with `cut` it hasn't, and the third
  // answer says success without naming a booking. The phone can't tell these apart, so all three
  // must end the same way.
  test.each<[string, Fault]>([
    ['lost its answer', 'lost-answer'],
    ['never arrived', 'cut'],
    ['got a strange answer', { status: 200, body: { success: true } }],
  ])('whose request %s is booked once by checking it after a restart', async (_case, fault) => {
    // Another visit on the first day, so that the chosen place at the start can be told from the
    // end.
    const [other] = await phone.fillDay({});
    const cut = await newSeason();
    chooseSlot(cut, 'start');
    backend.faults.next(REQUEST, fault);
    await handleConfirm(cut);
    // The request stays in the wizard, because it may still turn out to have been booked.
    expect(cut.store.get().pendingSeasonal).toMatchObject({ clientName: 'Wes Hale' });
    expect(cut.store.get().stepMessage).toBe(t('common.dbErrServerUnreachable'));

    // A new wizard knows nothing of `cut`, so the request has to come from the phone's storage.
    const w = await phone.opened();
    await recoverSeasonalBooking(w);
    // One plan in all three cases: recovery books what never arrived and doesn't repeat what did.
    expect(await plans()).toEqual([{ total_visits: 4 }]);
    // The place chosen before the restart still counts: the season's first visit is 1 and the
    // visit that was there moves to 2.
    expect(await phone.places()).toEqual([
      [(await phone.booked())[0]!.id, 1],
      [other, 2],
    ]);
    expect(phone.toasts).toEqual([t('firstRun.seasonalRecovered', { date: visitDate(phone.day) })]);
    expect(w.told.onSuccess).toHaveBeenCalledOnce();
    expect(await storedRequest()).toBeNull();
  });

  test('whose check is cut off in turn shows its own day, not today', async () => {
    const cut = await newSeason();
    backend.faults.next(REQUEST, 'lost-answer');
    await handleConfirm(cut);

    const w = await phone.opened();
    // The season is confirmed by now, but saving the day's order fails. The order receipt
    // therefore stays, and the wizard must show the day that it names.
    backend.faults.next({ path: '/rest/v1/rpc/set_day_order' }, 'cut');
    await recoverSeasonalBooking(w);
    expect(w.store.get()).toMatchObject({ date: phone.day, orderReceipt: { date: phone.day } });
  });

  test('is not asked for beside an unfinished one', async () => {
    // Both wizards are opened before a request is stored, so `w` can learn of it only while
    // confirming.
    const [cut, w] = [await newSeason(), await newSeason()];
    backend.faults.next(REQUEST, 'cut');
    await handleConfirm(cut);
    await handleConfirm(w);
    expect(w.store.get().pendingSeasonal).toEqual(cut.store.get().pendingSeasonal);
    // The fault meets the first request alone. A second one from `w` would have got through and
    // left a plan here.
    expect(await plans()).toEqual([]);
  });

  test('that was refused can be booked once the reason is gone', async () => {
    const archive = (is: boolean) =>
      phone.query('update clients set archived = $2 where id = $1', phone.client.id, is);
    const w = await newSeason();
    await archive(true);
    await handleConfirm(w);
    // A clear refusal leaves nothing to check, so the request is dropped and the same wizard can
    // confirm again.
    expect(w.store.get()).toMatchObject({
      stepMessage: t('quickAdd.seasonalClientArchived'),
      pendingSeasonal: null,
    });

    // This time the refusal itself gets lost. The phone must keep the request until recovery
    // learns the reason, which then appears as a banner instead of a step message.
    backend.faults.next(REQUEST, 'lost-answer');
    await handleConfirm(w);
    await recoverSeasonalBooking(w);
    expect(w.store.get().bannerNotice).toBe(t('quickAdd.seasonalClientArchived'));
    expect(await storedRequest()).toBeNull();

    await archive(false);
    await handleConfirm(w);
    // The two refused attempts have left no plan behind, so there is just this one.
    expect(await plans()).toHaveLength(1);
  });

  // The conditions are functions, so that `phone.day` is read and the network or storage changed
  // inside the test, not while the table is built.
  test.each<[string, () => Partial<WizardState> | void, TextKey]>([
    ['without a network', () => void setOnline(false), 'firstRun.seasonalNeedsConnection'],
    [
      'for over a year',
      () => ({ finish: getBusinessDateOffset(phone.day, 366) }),
      'quickAdd.seasonalTooLong',
    ],
    ['for nothing', () => ({ lines: [lineOf('Hedging', 0)] }), 'quickAdd.seasonalTotalTooSmall'],
    [
      'for months that would all be billed now',
      () => ({ date: getBusinessDateOffset(phone.day, -95) }),
      'quickAdd.seasonalFirstBillPassed',
    ],
    [
      "unless it's stored on the phone",
      () => void vi.spyOn(storage, 'set').mockRejectedValue(new Error('full')),
      'firstRun.seasonalDraftError',
    ],
  ])('is not sent %s', async (_case, arrange, key) => {
    // `arrange` runs before the wizard opens. Conditions that change the surroundings return
    // nothing, hence the empty state.
    const w = await newSeason(arrange() ?? {});
    await handleConfirm(w);
    expect(w.store.get().stepMessage).toBe(t(key));
    // The message alone wouldn't prove it: the server could have refused too. No request may have
    // left the phone.
    expect(backend.faults.requests(REQUEST)).toEqual([]);
  });
});

describe('an accepted offer', () => {
  /** An accepted season with four weekly visits, the first at 11:00. */
  async function acceptedSeason() {
    const client_id = phone.client.id;
    const quote = anInvoice({ type: 'quote', client_id, accepted_at: '2025-04-01T08:00:00Z' });
    // Billing day 1, four visits, seven days apart, at 8000 cents each: the same figures as in
    // `agreed` below.
    const bills = computeBillingSchedule(phone.day, 1, 4, 7, 8000);
    // Shared by the stored plan and the quote's terms, so that the two agree and a test can depart
    // from them in one point.
    const agreed = {
      service_type: 'Hedging',
      frequency: 'Weekly',
      total_visits: 4,
      visit_price_cents: 8000,
      start_date: phone.day,
      billing_day: 1 as const,
      monthly_amount_cents: bills.monthlyAmountCents,
      total_payments: bills.totalPayments,
      season_total_cents: bills.seasonTotalCents,
      next_billing_date: bills.firstBillingDate,
    };
    // The quote goes in before the plan that refers to it by `origin_quote_id`.
    await backend.insert('invoices', [quote]);
    await backend.insert('seasonal_plans', [
      aSeasonalPlan({ ...agreed, client_id, origin_quote_id: quote.id }),
    ]);
    const seasonalTerms = { ...agreed, start_time: '11:00', end_date: null };
    return phone.wizard(
      { ...WEEKLY, selectedQuoteId: quote.id, endCondition: { type: 'after_visits', value: 4 } },
      { initialQuote: { ...quote, items: [], seasonalTerms } },
    );
  }

  test('fills its waiting plan, at another time only once that is accepted', async () => {
    const w = await acceptedSeason();
    await handleConfirm(w);
    // The slot is shortly after 07:00 but 11:00 was agreed, so the first attempt stops and asks.
    expect(w.store.get().stepMessage).toBe(t('quickAdd.agreedTimeChoose'));

    // Stands for the owner's consent to the other time; the same wizard then confirms again.
    w.store.set({ acknowledged: true });
    await handleConfirm(w);
    const visits = await phone.booked();
    expect(visits).toHaveLength(4);
    expect(visits[0]).toMatchObject({
      origin_quote_id: w.store.get().selectedQuoteId,
      start_time: expect.stringMatching(/^07:/),
    });
    // Still the plan that was inserted above: the four visits were added to it, without a second
    // plan.
    expect(await plans()).toHaveLength(1);
  });

  // Each case changes one thing. The smallest is the price: 80.01 is 8001 cents against the agreed
  // 8000, so a single cent is enough to refuse.
  test.each<[string, Partial<WizardState>, TextKey]>([
    ['another price', { lines: [lineOf('Hedging', 80.01)] }, 'quickAdd.seasonalTermsChanged'],
    ['another rhythm', { frequency: 'Fortnightly' }, 'quickAdd.seasonalTermsChanged'],
    ['more visits', { endCondition: { type: 'after_visits', value: '5' } }, 'quickAdd.seasonalTermsChanged'],
    ['a day that has passed', { date: '2025-01-06' }, 'quickAdd.seasonalStartPassed'],
    ['a slot without a time', { selectedSlot: null }, 'quickAdd.agreedTimePickTimedSlot'],
  ])('is refused with %s', async (_case, state, key) => {
    const w = await acceptedSeason();
    // Set after opening, so that the accepted terms stay as they were and just the owner's choice
    // differs.
    w.store.set(state);
    await handleConfirm(w);
    expect(w.store.get().stepMessage).toBe(t(key));
  });
});
