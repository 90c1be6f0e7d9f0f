/*
 * Checks what the phone keeps of an unfinished booking, and the comparison that tells whether a
 * day has changed since it was shown. The first import supplies an IndexedDB in memory. Tests save
 * and load by the exported functions, and use the written-out keys to look at the raw text or to
 * plant a broken one. The store is emptied before each test, since a leftover receipt or request
 * could refuse the next save.
 */
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import type { SlotOption } from '@/scheduling/slotOption';
import {
  clearDraftOfBooking,
  clearQuickAddDraft,
  linesFromQuickAddDraft,
  loadQuickAddDraft,
  planQuickAddDraftRestore,
  type QuickAddDraft,
  saveQuickAddDraft,
} from './draft';
import {
  clearQuickAddOrderReceipt,
  clearUnreadableOrderReceipt,
  isQuickAddOrderReceipt,
  loadQuickAddOrderReceipt,
  saveQuickAddOrderReceipt,
} from './orderReceipt';
import {
  clearPendingSeasonalBooking,
  loadPendingSeasonalBooking,
  NEW_JOB_PLACEHOLDER,
  type PendingSeasonalBooking,
  savePendingSeasonalBooking,
} from './pendingSeasonal';
import { bookingPreviewChanged } from './preview';

beforeEach(async () => {
  await storage.remove(...(await storage.keys()));
  setCachedUserId('sam');
});
afterEach(() => vi.restoreAllMocks());

const receipt = { businessId: 'biz', jobId: 'J', date: '2026-03-04', orderedIds: ['x', 'J'] };

describe('the order receipt', () => {
  // Stored receipts are found by this exact key, so a changed prefix would leave them behind. `AU`
  // is what `getRegion` gives here.
  const KEY = 'tavrel.quickAddOrder.v1.AU.biz';
  const INVALID = 'Invalid booking order receipt';
  const other = { ...receipt, jobId: 'x' };
  const reanchor = (fields: object) => ({
    reanchor: {
      businessId: 'biz',
      jobId: 'J',
      newDate: '2026-03-04',
      originalDate: '2026-03-04',
      clientId: 'nora',
      serviceType: '',
      price: 60,
      durationMinutes: 45,
      frequency: 'Weekly',
      ...fields,
    },
  });

  // Null passes for an absent optional field, but `orderedIds` needs a list without repeats that
  // holds the job. 30 February has the right form and still fails, seconds may only be `:00`, and
  // a `reanchor` must agree with the receipt's job and date.
  test.each([
    [{ sourceDate: null, quoteId: null, bushNoteId: null, reanchor: null }, true],
    [{ orderedIds: ['x'] }, false],
    [{ orderedIds: ['J', 'J'] }, false],
    [{ orderedIds: null }, false],
    [{ date: '2026-02-30' }, false],
    [{ bushNoteId: '' }, false],
    [{ preserveCurrentOrder: 'yes' }, false],
    [reanchor({ expectedFixedStartTime: '09:30:00' }), true],
    [reanchor({ expectedFixedStartTime: '09:30', frequency: null }), true],
    [reanchor({ expectedFixedStartTime: '24:00' }), false],
    [reanchor({ expectedFixedStartTime: '09:30:15' }), false],
    [reanchor({ newDate: '2026-03-05' }), false],
    [reanchor({ jobId: 'x' }), false],
    [reanchor({ frequency: 'Monthly' }), false],
    [reanchor({ price: Infinity }), false],
  ])('with %j is valid: %s', (fields, isValid) => {
    expect(isQuickAddOrderReceipt({ ...receipt, ...fields })).toBe(isValid);
  });

  test("replaces itself, but never another job's, even when both are saved at once", async () => {
    // The calls queue on one lock, so the second finds the first receipt stored. Without the lock
    // both could read an empty slot, and the later write would win.
    const saves = await Promise.allSettled([
      saveQuickAddOrderReceipt(receipt),
      saveQuickAddOrderReceipt(other),
    ]);
    expect(saves).toMatchObject([{ status: 'fulfilled' }, { reason: { message: INVALID } }]);

    void saveQuickAddOrderReceipt({ ...receipt, quoteLinked: true });
    expect(await loadQuickAddOrderReceipt('biz')).toEqual({ ...receipt, quoteLinked: true });
    expect(await loadQuickAddOrderReceipt('another')).toBeNull();
  });

  test('stays when another job is finished', async () => {
    await saveQuickAddOrderReceipt(receipt);
    await clearQuickAddOrderReceipt('biz', 'x');
    await clearUnreadableOrderReceipt('biz');
    expect(await loadQuickAddOrderReceipt('biz')).toEqual(receipt);

    await clearQuickAddOrderReceipt('biz', 'J');
    expect(await storage.get(KEY)).toBeNull();
  });

  // Cut-off JSON, JSON that is no receipt, and another business's receipt. The text `null` is a
  // stored record, unlike a missing key, and so counts as invalid.
  test.each(['{"job', 'null', JSON.stringify({ ...receipt, businessId: 'another' })])(
    'stored as %s stops loads and saves until it is cleared on purpose',
    async (text) => {
      await storage.set(KEY, text);
      await expect(loadQuickAddOrderReceipt('biz')).rejects.toThrow(/receipt|JSON/);
      await expect(saveQuickAddOrderReceipt(receipt)).rejects.toThrow(/receipt|JSON/);
      // An unreadable record yields no job id to compare, so a clear for one job leaves it.
      await clearQuickAddOrderReceipt('biz', 'J');
      expect(await storage.get(KEY)).toBe(text);

      await clearUnreadableOrderReceipt('biz');
      expect(await loadQuickAddOrderReceipt('biz')).toBeNull();
    },
  );

  test("doesn't count as unreadable because the phone's store failed once", async () => {
    await saveQuickAddOrderReceipt(receipt);
    // Only this one read fails. A storage error isn't a flaw of the record, so it is passed on
    // before anything is removed.
    vi.spyOn(storage, 'get').mockRejectedValueOnce(new Error('busy'));
    await expect(clearUnreadableOrderReceipt('biz')).rejects.toThrow('busy');
    expect(await loadQuickAddOrderReceipt('biz')).toEqual(receipt);
  });
});

describe("a season's request", () => {
  const KEY = 'tavrel.pendingSeasonal.v1.AU.biz';
  // The stored record is checked for a few fields only, hence the cast. `p_total_visits` isn't
  // among them and must still come back, so the record has to be returned whole and not as the
  // parsed copy.
  const pending = {
    requestId: 'first',
    clientName: 'Uma',
    booking: { p_user_id: 'biz', p_total_visits: 14 },
  } as PendingSeasonalBooking;

  test('is neither replaced nor cleared by another request', async () => {
    await savePendingSeasonalBooking('biz', pending);
    await expect(savePendingSeasonalBooking('biz', { ...pending, requestId: 'second' })).rejects.toThrow(
      'seasonal_booking_pending',
    );
    await clearPendingSeasonalBooking('biz', 'second');
    expect(await loadPendingSeasonalBooking('biz')).toEqual(pending);

    await clearPendingSeasonalBooking('biz', 'first');
    expect(await storage.get(KEY)).toBeNull();
  });

  test.each([
    { orderedJobIds: [NEW_JOB_PLACEHOLDER, NEW_JOB_PLACEHOLDER] },
    { orderedJobIds: ['x', NEW_JOB_PLACEHOLDER, 'x'] },
    { orderedJobIds: ['x'] },
    { booking: { ...pending.booking, p_user_id: 'another' } },
  ])('with %j is not saved, and not loaded or cleared when it is found', async (fields) => {
    const broken = { ...pending, ...fields };
    await expect(savePendingSeasonalBooking('biz', broken)).rejects.toThrow('Pending booking unavailable');
    await storage.set(KEY, JSON.stringify(broken));
    await expect(loadPendingSeasonalBooking('biz')).rejects.toThrow('Pending booking unavailable');
    // Unlike the receipt's, this clear reads strictly and rejects; removing such a record takes
    // `clearUnreadablePendingSeasonalBooking`.
    await expect(clearPendingSeasonalBooking('biz', 'first')).rejects.toThrow('Pending booking unavailable');
  });
});

describe('the draft', () => {
  const KEY = '@tavrel_quickadd_draft_sam';
  const NOW = 1_800_000_000_000;
  const client = { id: 'rae', name: 'Rae' };
  const draft: QuickAddDraft = { savedAt: NOW, bookingId: 'J', client, serviceName: 'Mowing' };
  // Vitest runs a function returned from `beforeEach` as a cleanup. A mock is a function, so
  // `void` keeps it from being returned.
  beforeEach(() => void vi.spyOn(Date, 'now').mockReturnValue(NOW));

  // A draft lives for two hours, 7,200,000 ms, with the limit included, and may lie up to a minute
  // ahead of the clock. The text of `NOW` would give an age of 0 when subtracted, but only a real
  // number counts.
  test.each([
    [NOW - 7_200_000, true],
    [NOW - 7_200_001, false],
    [NOW + 60_000, true],
    [NOW + 60_001, false],
    [String(NOW), false],
    [undefined, false],
  ])('saved at %j is kept: %s', async (savedAt, isKept) => {
    await storage.set(KEY, JSON.stringify({ ...draft, savedAt }));
    expect(!!(await loadQuickAddDraft())).toBe(isKept);
    expect(!!(await storage.get(KEY))).toBe(isKept);
  });

  test('belongs to the user who wrote it', async () => {
    await saveQuickAddDraft(draft);
    // The other user's key is empty, and without a user there is no key at all. Neither clear may
    // touch the first user's draft.
    for (const userId of ['ana', null]) {
      setCachedUserId(userId);
      expect(await loadQuickAddDraft()).toBeNull();
      await clearQuickAddDraft();
    }
    await expect(clearQuickAddDraft(true)).rejects.toThrow('Not signed in');
    setCachedUserId('sam');
    expect(await loadQuickAddDraft()).toEqual(draft);
  });

  test('is not brought back by a slow save that began before its removal', async () => {
    // The real `set` is kept before the spy replaces it. Reading the keys first delays the write,
    // so without the lock the removal could finish earlier and the draft would come back.
    const { set } = storage;
    vi.spyOn(storage, 'set').mockImplementation((...entry) => storage.keys().then(() => set(...entry)));
    await Promise.all([saveQuickAddDraft(draft), clearQuickAddDraft()]);
    expect(await loadQuickAddDraft()).toBeNull();
  });

  test('outlives the end of another booking and a store that fails', async () => {
    await saveQuickAddDraft(draft);
    await clearDraftOfBooking('earlier');
    // The save below still resolves, and the draft loaded is the earlier one, without `notes`.
    vi.spyOn(storage, 'set').mockRejectedValue(new Error('full'));
    await saveQuickAddDraft({ ...draft, notes: 'Gate' });
    expect(await loadQuickAddDraft()).toEqual(draft);
  });

  // Step 3 takes a named service that is neither a quote nor a one-off. `undefined` means that
  // there is no plan, as when the draft and its receipt name different notes.
  test.each([
    [{}, 3],
    [{ isOneOff: true }, 2],
    [{ isQuote: true }, 2],
    [{ serviceName: ' ' }, 2],
    [{ orderReceipt: { ...receipt, bushNoteId: 'n' }, bushNoteId: 'n' }, 3],
    [{ orderReceipt: { ...receipt, bushNoteId: 'n' }, bushNoteId: 'm' }, undefined],
    [{ orderReceipt: { ...receipt, orderedIds: [] } }, undefined],
    [{ seasonal: true }, undefined],
    [{ isSeasonalQuote: true }, undefined],
    [{ client: null }, undefined],
    [{ client: { ...client, name: ' ' } }, undefined],
    [{ client: { ...client, archived: true } }, undefined],
    [{ lines: [{ id: 'a', description: 'Mowing', rate: NaN, amount: 60 }] }, undefined],
  ])('with %j resumes at step %s', (fields, step) => {
    expect(planQuickAddDraftRestore({ ...draft, ...fields })?.step).toBe(step);
  });

  test('of an earlier version gets its lines rebuilt', () => {
    const amounts = (fields: Partial<QuickAddDraft>) =>
      linesFromQuickAddDraft({ ...draft, price: '40', ...fields }).map((line) => line.amount);
    const unitLineItems = [
      { quantity: 2, unit_price: 30, total: '60' },
      { quantity: 1, unit_price: 5, total: 5 },
    ];
    // The extras are first added to the price, 40 + 10 + 5 + 0 = 55, and the first line still has
    // to come out at 40. The `null` entry becomes an empty extra of 0.
    expect(amounts({ extraItems: [{ price: 10 }, { price: '5' }, null] })).toEqual([40, 10, 5, 0]);
    expect(amounts({ unitLineItems, isUnitBillingService: true })).toEqual([60, 5]);
    expect(amounts({ unitLineItems })).toEqual([40]);
  });
});

describe('whether the day changed before the booking', () => {
  // `x` has `assigned_to` as null here and lacks it in the first case below, which must make no
  // difference.
  const [x, y] = [{ id: 'x', sort_order: 1, assigned_to: null }, { id: 'y' }];
  const slot = {
    key: 'end',
    insertIndex: 2,
    start_min: 540,
    end_min: 585,
    flags: [] as string[],
  } as SlotOption;
  const late = { code: 'after_closing', jobId: 'y', minutes: 5 } as const;

  // Starts have 10 minutes' grace: 542 is 2 after 540 and passes, 551 is 11 after and doesn't. Of
  // the flags only `manual` counts, and `end_min` isn't compared.
  test.each<[string, object[], Partial<SlotOption> | null, number, boolean]>([
    [
      'only what has no bearing on the place',
      [{ id: 'x', sort_order: 1, price: 9 }, y],
      { flags: ['late'], diagnostics: [] },
      480,
      false,
    ],
    ['the order', [y, x], {}, 480, true],
    ['a job is longer', [{ ...x, duration_minutes: 90 }, y], {}, 480, true],
    ['the slot is gone', [x, y], null, 480, true],
    ['the time that the user read for', [x, y], { start_min: 542, end_min: 587 }, 480, false],
    ['the slot starts much later', [x, y], { start_min: 551 }, 480, true],
    ['the slot no longer fits', [x, y], { flags: ['manual'] }, 480, true],
    ['the slot brings a problem', [x, y], { diagnostics: [late] }, 480, true],
    ['the working day', [x, y], {}, 420, true],
  ])('%s', (_case, jobs, change, capacity, isChanged) => {
    const fresh = change && { ...slot, ...change };
    expect(bookingPreviewChanged([x, y], jobs, slot, fresh, 480, capacity)).toBe(isChanged);
  });
});
