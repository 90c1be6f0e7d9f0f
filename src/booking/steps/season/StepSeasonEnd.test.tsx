import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedCountry } from '@/core/identity';
import { fetchQuickAddWorkload } from '@/scheduling/quickAddWorkload';
import { setClock } from '../../../../tests/support/clock.ts';
import { button, isOff } from '../../../../tests/support/taps.ts';
import { StepSeasonEnd } from './StepSeasonEnd';

vi.mock('@/scheduling/quickAddWorkload');

/** A weekly season from Monday 2 March, in a business that doesn't work on Mondays. */
function Host({ finishAtFirst }: { finishAtFirst: string }) {
  const [finish, setFinish] = useState(finishAtFirst);
  const moves = { onNext: () => {}, onBack: () => {} };
  return <StepSeasonEnd firstVisit="2026-03-02" frequency="Weekly" {...{ finish, setFinish }} {...moves} />;
}

beforeEach(() => {
  setClock('2026-02-20T08:00[America/Chicago]');
  setCachedCountry('GB');
  setCachedBusinessId('business');
  vi.mocked(fetchQuickAddWorkload).mockResolvedValue({
    jobsByDate: {},
    capacity: {},
    inactiveDows: new Set([1]),
  });
});
afterEach(cleanup);

test('a quick pick sets the finish and turns to its month, also when it was chosen already', () => {
  render(<Host finishAtFirst="2026-09-02" />);
  fireEvent.click(button('~3 months, 2 Jun, 14 visits'));
  screen.getByText('Weekly · first Mon 2 Mar · last Mon 1 Jun');
  fireEvent.click(button('Next month'));
  screen.getByRole('heading', { name: 'July 2026' });
  fireEvent.click(screen.getByRole('button', { name: /^~3 months/, pressed: true }));
  screen.getByRole('heading', { name: 'June 2026' });
});

test('of the days that aren’t worked, the first visit and the finish can be chosen', async () => {
  render(<Host finishAtFirst="2026-03-16" />);
  await waitFor(() => expect(isOff(/ 9 March/)).toBe(true));
  expect([/ 1 March/, / 2 March/, / 16 March/].map((name) => isOff(name))).toEqual([true, false, false]);
  fireEvent.click(button(/ 2 March/));
  screen.getByText(/That’s a single visit/);
  expect(isOff('Review')).toBe(false);
});

test('a finish beyond a year leads nowhere', () => {
  render(<Host finishAtFirst="2027-03-04" />);
  screen.getByText(/up to a year/);
  expect(['Review', / 3 March/, / 2 March/].map((name) => isOff(name))).toEqual([true, true, false]);
});
