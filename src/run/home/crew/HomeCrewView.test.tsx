/*
 * Renders the crew view against a test backend and checks which hours, money and names reach the
 * screen. One seeded shift and one pay rate serve the whole file, so the tests share database rows
 * and a change to them must be undone before the next test. Each test calls `show`, then waits for
 * text that depends on the finished load before it asserts that something is absent. Role and
 * permissions come from the identity caches, which are emptied after each test.
 */
import { act, cleanup, fireEvent, render, screen, waitForElementToBeRemoved } from '@testing-library/react';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { clearAllAuthCaches, setCachedMemberPermissions, setCachedRole } from '@/core/identity';
import { resumeEvents } from '@/core/session';
import { freshBackend } from '../../../../tests/support/backend';
import { aHomeJob } from '../../../../tests/support/homeJobs';
import { freshPhone } from '../../../../tests/support/freshPhone';
import { people } from '../../../../tests/support/people';
import { HomeCrewView } from './HomeCrewView';

const backend = freshBackend();
const phone = freshPhone(backend);
const cora = people.crew.id;
const RATES = { path: '/rest/v1/business_members' };

beforeAll(async () => {
  await backend.regions.AU.db.query('update business_members set hourly_rate = 30 where user_id = $1', [
    cora,
  ]);
  // From 07:00 to 12:00 UTC makes the 5.0 hours that the tests look for; at a rate of 30 they cost
  // 150.
  const shift = {
    scheduled_date: '2025-01-06',
    clock_in: '2025-01-06T07:00Z',
    clock_out: '2025-01-06T12:00Z',
  };
  await backend.insert('time_entries', [{ business_id: people.owner.id, user_id: cora, ...shift }]);
});
afterEach(() => {
  cleanup();
  clearAllAuthCaches();
});

/**
 * Later steps rerender the same mounted view, so what the hook has loaded survives `goTo`, `leave`
 * and `comeBack`, as it would in the app.
 */
function show(names = new Map([[cora, 'Cora']])) {
  const actions = { onRefresh: vi.fn(), onSelect: vi.fn(), onInvoices: vi.fn(), onAssign: vi.fn() };
  const jobs = [
    aHomeJob({ assigned_to: cora, status: 'completed', price: 120 }),
    aHomeJob(),
    aHomeJob({ assigned_to: people.owner.id }),
    aHomeJob({ assigned_to: cora, scheduled_date: '2025-01-07' }),
  ];
  const view = (date: string, active = true) => (
    <HomeCrewView
      {...actions}
      active={active}
      date={date}
      jobs={jobs}
      names={names}
      owedCount={2}
      owedTotal={179.5}
      loading={false}
    />
  );
  const { rerender } = render(view('2025-01-06'));
  return {
    ...actions,
    goTo: (date: string) => rerender(view(date)),
    leave: () => rerender(view('2025-01-06', false)),
    comeBack: () => rerender(view('2025-01-06')),
  };
}

test("the owner sees hours and margin, which don't follow to the next day", async () => {
  const { onSelect, onAssign, onInvoices, goTo } = show();
  // Cora's completed job earns 120 and her shift costs 5 × 30 = 150, hence -30. Her job of the
  // next day must not count.
  await screen.findByText('Margin: $-30');
  for (const text of ['5.0 hours', 'Assign jobs', '2 invoices still owed · $180'])
    fireEvent.click(screen.getByText(text));
  // Exactly one call also proves that the tap on "Assign jobs" did not select the unassigned card
  // as well.
  expect(onSelect.mock.calls).toEqual([[cora, 'Cora']]);
  expect(onAssign.mock.calls).toEqual([[null, 'Unassigned']]);
  expect(onInvoices).toHaveBeenCalledOnce();

  goTo('2025-01-07');
  // Checked without waiting: the old hours must go in the very render that changes the date, not
  // when the new load ends. Cora has a job on this day too, so a missing card can't explain the
  // missing text.
  expect(screen.queryByText(/hours|Margin/)).toBeNull();
  await waitForElementToBeRemoved(screen.getByLabelText(/Loading/));
});

test('hours that have changed meanwhile count on the way back from another screen, and when the app wakes', async () => {
  const { leave, comeBack } = show();
  await screen.findByText('5.0 hours');
  leave();
  // Moves the end of every time entry, which is just the seeded shift. The second call, with -1
  // hour, gives the wake reload something new to find and also restores the 5 hours for the tests
  // below.
  const correct = (hours: string) =>
    backend.regions.AU.db.query('update time_entries set clock_out = clock_out + $1::interval', [hours]);
  await correct('1 hour');
  comeBack();
  await screen.findByText('6.0 hours');
  await correct('-1 hour');
  act(() => resumeEvents._emit());
  await screen.findByText('5.0 hours');
});

test('the front desk sees hours but no money, and asks for no rates', async () => {
  await phone.signIn('office');
  setCachedRole('office');
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: false });
  show();
  await screen.findByText('5.0 hours');
  // `show` passes two owed invoices, so this covers the banner as well as the margins on the
  // cards.
  expect(document.body.textContent).not.toContain('$');
  // The reads of a load start together, so once the hours are on screen a request for rates would
  // already have been made.
  expect(backend.faults.requests(RATES)).toEqual([]);
});

test.each([
  ['owner', 'admin', 'Olive (You)'],
  ['office', 'office', 'Olive'],
] as const)("to the %s, the owner's card is called by the right name", async (viewer, role, name) => {
  await phone.signIn(viewer);
  setCachedRole(role);
  show(new Map([[people.owner.id, 'Olive']]));
  await waitForElementToBeRemoved(screen.getByLabelText(/Loading/));
  // The pattern matches with or without "(You)", so the comparison of the full text is what
  // catches a wrong suffix.
  expect(screen.getByText(/^Olive/).textContent).toBe(name);
});

test('rates that fail leave the rest, and a tap tries again', async () => {
  backend.faults.next(RATES, { status: 500 });
  show();
  const retry = await screen.findByText('Could not refresh pay rates. Tap to retry.');
  screen.getByText('5.0 hours');
  expect(screen.queryByText(/Margin/)).toBeNull();

  // The retry gets the rates but not the hours. The margin can still be worked out because a
  // failed read of the times keeps the 5 hours loaded before, and such a failure shows no retry
  // row.
  backend.faults.next({ path: '/rest/v1/time_entries' }, { status: 500 });
  fireEvent.click(retry);
  await screen.findByText('Margin: $-30');
  expect(screen.queryByText(/Tap to retry/)).toBeNull();
});
