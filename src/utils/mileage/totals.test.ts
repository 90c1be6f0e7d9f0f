import { expect, test } from 'vitest';
import { businessVehicle, crewsOwnCar, mileageCases } from '../../../tests/support/mileageCases.ts';
import { people } from '../../../tests/support/people.ts';
import { aTrip } from '../../../tests/support/records.ts';
import { businessLogRule, deductionLine, mileageTotals, priceTrips } from './totals';

const inLog = businessLogRule(people.owner.id, { [businessVehicle]: 'business', [crewsOwnCar]: 'crew_own' });

test.each(Object.entries(mileageCases))(
  '%s',
  (_name, { country, today, trips, totals, bands, noRate = 0 }) => {
    const { business = 0, commuting = 0, personal = 0 } = totals;
    expect(mileageTotals(trips, inLog, today)).toEqual({
      business,
      commuting,
      personal,
      total: business + commuting + personal,
      needMiles: totals.needMiles ?? 0,
      heldBusiness: totals.heldBusiness ?? 0,
      pendingBusiness: totals.pendingBusiness ?? 0,
      stale: totals.stale ?? 0,
    });

    const line = deductionLine(trips, [], country, '2000-01-01', '2100-01-01', inLog, today);
    const cents = bands.reduce((sum, band) => sum + band.cents, 0);
    expect(line).toMatchObject({ bands, noRate, cents, amount: cents / 100 });
    expect(priceTrips(trips, [], country, inLog, today).filter(({ counts }) => counts)).toHaveLength(
      line.trips,
    );
  },
);

test('a period has its first and its last day, and sums stay exact', () => {
  const days = ['2026-01-31', '2026-02-01', '2026-02-15', '2026-02-28', '2026-03-01'];
  const trips = days.map((trip_date) => aTrip({ trip_date, miles_counted: 0.1 }));
  const february = ['2026-02-01', '2026-02-28', inLog, '2026-12-01'] as const;
  expect(deductionLine(trips, [], 'US', ...february)).toMatchObject({ trips: 3, miles: 0.3, cents: 22 });
});

test('a vehicle that is not known is not the business’s', () => {
  expect(inLog({ vehicle_id: crypto.randomUUID(), driver_id: people.owner.id })).toBe(false);
});
