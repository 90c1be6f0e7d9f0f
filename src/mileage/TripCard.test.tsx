/*
 * Renders single trip cards as a member without editing rights sees them, and compares all their
 * texts in order. The cases vary the driver, the source and the distance, which decide the lines
 * that appear.
 */
import { cleanup, render } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { MileageTrip } from '@/utils/mileage/records';
import { people } from '../../tests/support/people';
import { aTrip } from '../../tests/support/records';
import { TripCard } from './TripCard';

afterEach(cleanup);

const { owner, crew, switchedOff } = people;
/**
 * 22:15 UTC on 5 January is 9:15 the next morning in Sydney, which is eleven hours ahead in
 * summer. The source has to be manual, because an automatic trip shows no time.
 */
const added = { source: 'manual', started_at: '2025-01-05T22:15:00+00:00' } as const;

test.each<[string, Partial<MileageTrip>, string[]]>([
  ['the owner', {}, ['Ben Moss → Ada Fern', '10.0 mi', '2 Back Ln → 1 High St', 'Travel between jobs']],
  [
    'a member, added by hand',
    { ...added, driver_id: crew.id, driver_name: 'Cora' },
    ['Ben Moss → Ada Fern', '9:15am · 10.0 mi', '2 Back Ln → 1 High St', 'Cora Hedge'],
  ],
  [
    'a member whose name is in the trip alone, without a distance',
    { ...added, driver_id: switchedOff.id, driver_name: 'Sol', miles_counted: null },
    ['Ben Moss → Ada Fern', '9:15am', '2 Back Ln → 1 High St', 'Sol', 'Add miles'],
  ],
])('driven by %s', (_case, fields, expected) => {
  // The country and the time zone are set apart on purpose: miles come from the US, the hour from
  // Sydney. The name map holds one member only, so that member's full name replaces the short one
  // in the trip, and the other falls back to the trip's own.
  const { container } = render(
    <TripCard
      trip={aTrip(fields)}
      ctx={{ country: 'US', tz: 'Australia/Sydney', businessId: owner.id }}
      manage={false}
      inLog={() => true}
      asOf="2025-01-20"
      names={new Map([[crew.id, crew.full_name]])}
      phoneStops={[]}
      swipes={{ refs: new Map(), currentlyOpen: null, close: () => {} }}
      onOpen={vi.fn()}
      onApprove={vi.fn()}
    />,
  );
  // React Native's text elements carry `dir=auto` on the web, so this collects each line once,
  // without the views around them. An empty or surplus line would fail the comparison.
  const texts = [...container.querySelectorAll('[dir=auto]')].map(({ textContent }) => textContent);
  expect(texts).toEqual(expected);
  // Without `manage` the card must not be tappable at all.
  expect(container.querySelector('button')).toBeNull();
});
