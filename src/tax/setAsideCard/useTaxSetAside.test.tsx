/*
 * Runs the real hook against a test backend and a test phone, and compares three places: the
 * hook's state, the choices kept on the phone and the row in the backend. Each test starts from
 * empty tables and a fixed day, since due dates and profit windows depend on today. Faults hold
 * back or break single requests, which makes the order of overlapping loads and saves repeatable.
 */
import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { localNotifications } from '@/platform/notifications';
import { freshBackend } from '../../../tests/support/backend';
import { setClock } from '../../../tests/support/clock';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { aJob } from '../../../tests/support/records';
import '../../../tests/support/screens';
import { readSetAsideLocal, writeSetAsideLocal } from '../setAsideStore';
import { useTaxSetAside } from './useTaxSetAside';

const backend = freshBackend();
const phone = freshPhone(backend);
/**
 * The business has its owner's id. The hook relies on this too: whoever has the same id as the
 * business may edit the percentage.
 */
const businessId = people.owner.id;
const sql = (text: string, values?: unknown[]) => backend.regions.AU.db.query(text, values);
const settings = '/rest/v1/tax_set_aside_settings';

beforeEach(async () => {
  // Falls in the quarter from October to December, within the Australian tax year that began on 1
  // July 2026.
  setClock('2026-11-20T09:00[Australia/Sydney]');
  // A truncate could deadlock: the last test's screen may still be reading.
  await sql(
    'delete from tax_set_aside_settings; delete from jobs; delete from invoices; delete from expenses',
  );
  // Needed before each test, because the last one moves the business to another country.
  await sql(`update profiles set country = 'AU', tzid = 'Australia/Sydney' where id = $1`, [businessId]);
});
afterEach(cleanup);

/**
 * Returns the percentages of all rows, so comparing with `[25]` also proves that there is just one
 * row. A null would come out as 0.
 */
const storedPct = async () =>
  (await sql('select pct from tax_set_aside_settings')).rows.map(({ pct }) => Number(pct));
const choose = (pct: number | null) =>
  backend.insert('tax_set_aside_settings', [{ business_id: businessId, pct }]);
/**
 * Phone choices are kept per member. Without a `userId` they are the owner's.
 */
const keep = (pct: number, pctDirty: boolean, userId = businessId) =>
  writeSetAsideLocal(businessId, userId, { pct, pctDirty });

/**
 * Waits for the first load to end in any way: "error" and "unsupported" count as well as "ready".
 */
async function open() {
  const { result } = renderHook(() => useTaxSetAside(true));
  await waitFor(() => expect(result.current.state.status).not.toBe('loading'));
  return result;
}

/**
 * What phone and backend hold, before or after the load. A field left out before the load means
 * that nothing is stored there.
 */
interface Kept {
  phone?: number | null;
  isUnsent?: boolean;
  business?: number;
}

// An unsent 20 beats the backend's 25, but a 20 already sent gives way to it. A 75 is outside the
// allowed range, so the owner sees no percentage, while the backend's row stays at 75.
test.each([
  [
    'unsent on the phone',
    { phone: 20, isUnsent: true, business: 25 },
    { shown: 20, business: 20, phone: 20 },
  ],
  ['changed on another phone', { phone: 20, business: 25 }, { shown: 25, business: 25, phone: 25 }],
  ['not known to the business', { phone: 20 }, { shown: 20, business: 20, phone: 20 }],
  ['out of range', { business: 75 }, { shown: null, business: 75, phone: null }],
] as [string, Kept, Kept & { shown: number | null }][])(
  'whose percentage counts for the owner: %s',
  async (_case, before, after) => {
    if (before.phone) await keep(before.phone, !!before.isUnsent);
    if (before.business) await choose(before.business);
    const { current } = await open();
    expect(current.state.pct).toBe(after.shown);
    // The load doesn't wait for its own writes to the phone and the backend, so they may end after
    // the state is ready.
    await waitFor(async () => {
      expect(await storedPct()).toEqual([after.business]);
      expect(await readSetAsideLocal(businessId, businessId)).toMatchObject({
        pct: after.phone,
        pctDirty: false,
      });
    });
  },
);

test('the office sees what the owner chose, and can’t change it', async () => {
  await phone.signIn('office');
  // Even an unsent percentage on the office's phone must neither be shown nor reach the backend.
  await keep(20, true, people.office.id);
  const result = await open();
  expect(result.current.state).toMatchObject({ pct: null, canEditPct: false });
  await choose(25);
  await act(() => result.current.reload());
  // `setPct` returns at once here, as `canEditPct` is false. So 25 stays in the state and in the
  // table.
  await act(() => result.current.setPct(30));
  expect(result.current.state.pct).toBe(25);
  expect(await storedPct()).toEqual([25]);
});

test('a choice made while the settings load stands, also when it can’t be sent', async () => {
  await choose(25);
  const result = await open();
  const load = backend.faults.next({ method: 'GET', path: settings }, 'late-answer');
  let loading!: Promise<void>;
  act(() => void (loading = result.current.reload()));
  // The first request came from `open()`, the second is the held one. By then the reload has
  // already read the phone, so it knows nothing of the choices made next.
  await waitFor(() => expect(backend.faults.requests({ method: 'GET', path: settings })).toHaveLength(2));

  const writes = backend.faults.next({ method: 'POST', path: settings }, 'cut', { times: Infinity });
  await act(async () => {
    await result.current.setPct(30);
    await result.current.setReminders(true);
  });
  // The late answer still carries 25. The load lays the choices made since its start over what it
  // read, so 30 and the reminders survive. Version 2 shows that the load was applied and not
  // dropped.
  load.release();
  await act(() => loading);
  expect(result.current.state).toMatchObject({ pct: 30, remindersOn: true, version: 2 });
  await waitFor(async () => expect(await localNotifications.plannedIds()).not.toHaveLength(0));

  cleanup();
  // A new mount reads the phone, where 30 is still marked as unsent. Its attempt to send is cut
  // too, so the backend keeps 25.
  expect((await open()).current.state).toMatchObject({ pct: 30, remindersOn: true });
  expect(await storedPct()).toEqual([25]);
  writes.release();
  cleanup();
  // Opening once more is what sends the 30 again, now that writes get through.
  await open();
  await waitFor(async () => expect(await storedPct()).toEqual([30]));
});

test('of two quick choices the last one wins', async () => {
  const result = await open();
  const first = backend.faults.next({ method: 'POST', path: settings }, 'stall');
  let both!: Promise<unknown>;
  // Both calls take their number in `savePct` before either gets the lock. So 21 is no longer the
  // newest when its turn comes and isn't sent; the stalled request carries 22.
  act(() => void (both = Promise.all([result.current.setPct(21), result.current.setPct(22)])));
  // The state changes before anything is sent, so 22 shows while the request still hangs.
  await waitFor(() => expect(result.current.state.pct).toBe(22));
  first.release();
  await both;
  expect(await storedPct()).toEqual([22]);
  expect(await readSetAsideLocal(businessId, businessId)).toMatchObject({ pct: 22, pctDirty: false });
});

test('the profit of the payment period and of the tax year so far', async () => {
  const paid = (price: number, day: string) =>
    aJob({ price, status: 'completed', payment_status: 'paid', paid_at: `${day}T00:00:00Z` });
  // Only the 100 was paid since 1 October. The year to date adds the 50 from September, which
  // makes 150, and the 7 from June belongs to the tax year before.
  await backend.insert('jobs', [paid(100, '2026-10-05'), paid(50, '2026-09-05'), paid(7, '2026-06-05')]);
  const result = await open();
  expect(result.current.state.windows!.due!.due).toBe('2027-03-02');
  await act(() => result.current.loadFigures());
  const { period, yearToDate } = result.current.state;
  expect([period!.pnl.netProfit, yearToDate!.pnl.netProfit]).toEqual([100, 150]);
  // The window ends today, not at the end of the quarter.
  expect(period!.window).toEqual({ start: '2026-10-01', end: '2026-11-20' });
});

test('no card for a country whose dates we don’t know, and none yet without a profile', async () => {
  await sql(`update profiles set country = 'NZ' where id = $1`, [businessId]);
  const result = await open();
  expect(result.current.state.status).toBe('unsupported');
  cleanup();
  // The fresh mount has no earlier settings to fall back on, so a failed profile request gives
  // "error". After a successful load the status would stay "ready".
  backend.faults.next({ path: '/rest/v1/profiles' }, { status: 500, body: {} });
  const failed = await open();
  expect(failed.current.state.status).toBe('error');
});
