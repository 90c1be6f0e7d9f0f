/*
 * Drives the frequency step through its buttons and checks what it hands to `onNext`: the
 * frequency, the end condition and the season flag. `handedOn` presses the next button and returns
 * those arguments, so one test can look at the outcome several times along the way.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { StepFrequency, type StepFrequencyProps } from './StepFrequency';

const onNext = vi.fn();
const step = (props: Partial<StepFrequencyProps> = {}) => (
  <StepFrequency onNext={onNext} onBack={() => {}} {...props} />
);
/**
 * Clicks one after another, and throws if a name matches no button or several.
 */
const press = (...names: (string | RegExp)[]) =>
  names.forEach((name) => fireEvent.click(screen.getByRole('button', { name })));
const typeVisits = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } });

function handedOn() {
  // Without this, a refused press would return the arguments of an earlier one instead of
  // undefined.
  onNext.mockClear();
  press('Find slot');
  return onNext.mock.lastCall;
}

afterEach(cleanup);

test('the chosen frequency tapped again makes a one-off job, and forgets the end', () => {
  render(step({ initialFrequency: 'Weekly', initialEndCondition: { type: 'after_visits', value: 4 } }));
  expect(handedOn()).toEqual(['Weekly', { type: 'after_visits', value: 4 }, false]);
  press('Weekly');
  expect(handedOn()).toEqual([null, null, false]);
  // The end fields are opened for the new frequency, yet no end is handed on: the four visits went
  // when Weekly was tapped off.
  press('More...', 'Quarterly', 'Less...', /When should it stop/);
  expect(handedOn()).toEqual(['Quarterly', null, false]);
});

test('a rare frequency is in sight while it is chosen, so that a series isn’t taken for a one-off job', () => {
  render(step({ initialFrequency: 'Quarterly' }));
  press('Quarterly');
  expect(handedOn()).toEqual([null, null, false]);
  // The list was never unfolded, so the chip leaves the row as soon as it is no longer chosen.
  expect(screen.queryByRole('button', { name: 'Quarterly' })).toBeNull();
});

test('only the chosen kind of end counts, and only with a usable value', () => {
  const until = { type: 'until_date', value: '2026-03-05' } as const;
  render(step({ initialFrequency: 'Weekly', initialEndCondition: until }));
  screen.getByText('Until Thu, Mar 5, 2026');
  press('After X visits');
  // Zero visits is no usable end, so null is handed on rather than a series that stops at once.
  typeVisits('0');
  expect(handedOn()?.[1]).toBeNull();
  typeVisits('12');
  expect(handedOn()?.[1]).toEqual({ type: 'after_visits', value: 12 });
  press('Until date');
  // The date was kept while the number of visits was being typed.
  expect(handedOn()?.[1]).toEqual(until);
  press('Remove end condition');
  expect(handedOn()?.[1]).toBeNull();
});

test('a default that arrives late is taken, but its going changes nothing', () => {
  const { rerender } = render(step());
  rerender(step({ initialFrequency: 'Fortnightly' }));
  rerender(step({ initialFrequency: null }));
  expect(handedOn()?.[0]).toBe('Fortnightly');
});

test('a season must repeat, and has no end here', () => {
  render(step({ forceSeasonal: true, initialEndCondition: { type: 'after_visits', value: 4 } }));
  expect(screen.queryByRole('alert')).toBeNull();
  // The first press is refused and only turns the hint into an alert; `onNext` isn't called.
  expect(handedOn()).toBeUndefined();
  expect(screen.getByRole('alert').textContent).toBe('Pick how often first.');
  press('Weekly');
  expect(screen.queryByText(/When should it stop|Remove end condition/)).toBeNull();
  expect(handedOn()).toEqual(['Weekly', null, true]);
});
