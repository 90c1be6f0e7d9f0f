/*
 * Runs the mileage line of the tax reports against a test backend and compares its texts with
 * exact figures. Trips are inserted as rows where the sum itself matters, while faults replace the
 * summary's answer where a missing sum or announced months are needed. The tests also cover
 * reloading by period and by revision, and who gets to see the line.
 */
import { cleanup, render, screen } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { setCachedCountry, setCachedMemberPermissions, setCachedRole } from '@/core/identity';
import { freshBackend } from '../../tests/support/backend';
import { freshPhone } from '../../tests/support/freshPhone';
import { aTrip } from '../../tests/support/records';
import '../../tests/support/screens';
import { MileageReportLine } from './MileageReportLine';

const backend = freshBackend();
freshPhone(backend);

const SUMMARY = { path: '/rest/v1/rpc/mileage_summary' };
/**
 * A complete summary with nothing in it. Tests spread it and override the one field they are
 * about.
 */
const none = {
  business_miles: 0,
  commuting_miles: 0,
  personal_miles: 0,
  trip_count: 0,
  need_miles: 0,
  unconfirmed_business: 0,
  pending_business: 0,
  stale_trips: 0,
  no_rate_trips: 0,
  unbuilt_days: 0,
  deduction_miles: 0,
  deduction_cents: 0,
  deduction_trips: 0,
  bands: [],
  lookup_sources: [],
  announced: [],
};

beforeEach(async () => {
  // Starts from an empty log, because the tests compare exact totals.
  await backend.regions.AU.db.query('delete from mileage_trips');
  setCachedCountry('AU');
  setCachedRole('admin');
  setCachedMemberPermissions({ canSeePay: null, canSeeFinances: null });
});
afterEach(cleanup);

const period = { country: 'AU', startKey: '2025-07-01', endKey: '2025-12-31' };
const line = (changed: Partial<ComponentProps<typeof MileageReportLine>> = {}) => (
  <MileageReportLine {...period} {...changed} />
);
const texts = async () =>
  [...(await screen.findByTestId('mileage-report-line')).children].map(({ textContent }) => textContent);

test('shows the last period’s deduction until the new one is there, and none that is short', async () => {
  await backend.insert('mileage_trips', [
    aTrip({ trip_date: '2025-08-01' }),
    aTrip({ trip_date: '2025-08-01', missed_fence: true }),
  ]);
  const { rerender } = render(line());
  // One of the two trips counts: 16.09 × 0.88 = 14.1592, rounded to $14.16. The one with
  // missed_fence adds nothing here and appears in the note below instead.
  const DEDUCTION = 'Mileage deduction: 16.09 km × 88¢/km = $14.16';
  expect(await texts()).toEqual([
    DEDUCTION,
    '1 trip needs a look before it counts. Open it, check it and save.',
    'Distances: © OpenStreetMap contributors, routed by Geoapify',
    'A record for your accountant, not tax advice.',
  ]);

  // The request succeeds but its sum is null, which must lead to the failure text and not to a
  // deduction of zero.
  backend.faults.next(SUMMARY, { status: 200, body: { ...none, deduction_cents: null } });
  rerender(line({ endKey: '2025-09-30' }));
  // Checked without waiting: right after the change of period, the earlier figure is still on
  // screen.
  screen.getByText(DEDUCTION);
  await screen.findByText(/^Could not total this period/);
  // What remains is the failure text and the note that this is not tax advice.
  expect(await texts()).toHaveLength(2);
});

test('follows what was changed in the log meanwhile', async () => {
  await backend.insert('mileage_trips', [aTrip({ trip_date: '2025-08-01', missed_fence: true })]);
  const { rerender } = render(line({ revision: 0 }));
  await screen.findByText(/^1 trip needs a look/);
  // Confirming makes the held trip count. The period stays the same, so the new revision is what
  // brings the figures up to date.
  await backend.regions.AU.db.query('update mileage_trips set confirmed_at = now()');
  rerender(line({ revision: 1 }));
  await screen.findByText('Mileage deduction: 16.09 km × 88¢/km = $14.16');
});

test('says what changed since a month was announced', async () => {
  // The announcement was 100 miles and 14,200 cents, so 161 km and $142. January differs in both
  // figures and the amount is told; February differs in distance alone, 120 miles or 193 km; March
  // differs in money alone, and 15,049 cents are shown as $150.
  const announced = [
    ['2026-01-01', 50, 7100],
    ['2026-02-01', 120, 14_200],
    ['2026-03-01', 100, 15_049],
  ].map(([month, now_miles, now_cents]) => ({
    month,
    sent_on: '2026-03-01',
    miles: 100,
    cents: 14_200,
    now_miles,
    now_cents,
  }));
  backend.faults.next(SUMMARY, { status: 200, body: { ...none, announced } });
  render(line());
  await screen.findByText('Mileage: no counted business trips in this period');
  expect(screen.getAllByTestId('mileage-announced-changed').map(({ textContent }) => textContent)).toEqual([
    'January: announced on 1 Mar as 161 km · $142, now $71 (changed since).',
    'February: announced on 1 Mar as 161 km · $142, now 193 km (changed since).',
    'March: announced on 1 Mar as 161 km · $142, now $150 (changed since).',
  ]);
});

test('is nothing for who may not see finances, in Britain, and without a period', async () => {
  const nothing = () => expect(screen.queryByTestId('mileage-report-line')).toBeNull();
  const { rerender } = render(line({ country: 'GB' }));
  nothing();
  rerender(line({ startKey: null }));
  setCachedRole('operator');
  rerender(line());
  setCachedRole('office');
  // Seeing pay isn't enough: the line depends on the permission for finances.
  setCachedMemberPermissions({ canSeePay: true, canSeeFinances: false });
  rerender(line());
  nothing();
  // The hidden states so far have not asked the backend for a summary either.
  expect(backend.faults.requests(SUMMARY)).toEqual([]);
  setCachedMemberPermissions({ canSeePay: true, canSeeFinances: true });
  // No rerender comes before this, so the line has to appear through the change of permissions
  // itself.
  await screen.findByTestId('mileage-report-line');
});
