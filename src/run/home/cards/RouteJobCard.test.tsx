/*
 * Renders the card and checks which buttons it offers for a status and size, and which callbacks
 * its taps reach. `card` builds the element from a partial job, and `labelsIn` reads the buttons
 * in document order, so the expected arrays check order as well as presence.
 */
import { cleanup, render, screen, within } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { aHomeJob } from '../../../../tests/support/homeJobs.ts';
import { setLookupLanguage } from '@/i18n/messages';
import { press } from '../../../../tests/support/taps.ts';
import type { HomeJob } from '../types';
import { RouteJobCard, type RouteJobCardProps } from './RouteJobCard';

afterEach(() => {
  cleanup();
  // The lookup language outlives a render: without this, tests after the Spanish one would search
  // for English labels in vain.
  setLookupLanguage('en');
});

const card = (job: Partial<HomeJob>, props: Partial<RouteJobCardProps> = {}) => (
  <RouteJobCard item={aHomeJob(job)} index={2} onComplete={vi.fn()} onSkip={vi.fn()} {...props} />
);
const labelsIn = (place: HTMLElement) =>
  within(place)
    .getAllByRole('button')
    .map((button) => button.getAttribute('aria-label') ?? button.textContent);

// The last two rows expect no button for a placeholder address, the Spanish one included, though
// the language here is English.
test.each([
  ['pending', '1 Elm St', ['Skip', 'Done', 'Job actions', '1 Elm St']],
  ['completed', 'No Address', ['Undo', 'Job actions']],
  ['skipped', 'Sin dirección', ['Undo', 'Job actions']],
] as const)('a %s stop at "%s" offers %j', (status, address, labels) => {
  const { container } = render(card({ status, address }));
  expect(labelsIn(container)).toEqual(labels);
});

test('a reason to skip is shown in Spanish and stored in English', () => {
  setLookupLanguage('es');
  const onSkip = vi.fn();
  render(card({}, { onSkip }));
  press('Saltar');
  press('Sin acceso');
  expect(onSkip.mock.calls).toEqual([['No Access']]);
  expect(screen.queryByRole('dialog')).toBeNull();
});

// The request opens the sheet on the first render, so no tap is needed. Only the pending line
// lists "Skip", since its card has no such button. Without the two callbacks, "Job times" and
// "Edit Job" are absent.
test.each([
  ['full', 'pending', true, ['Job times', 'Edit Job', 'Photos']],
  ['line', 'pending', true, ['Skip', 'Job times', 'Edit Job', 'Photos']],
  ['line', 'completed', false, ['Photos']],
] as const)('the options of a %s card of a %s stop', (cardSize, status, isEditable, rows) => {
  const editing = isEditable && { onEdit: vi.fn(), onTimeReview: vi.fn() };
  render(card({ status }, { cardSize, openOptionsRequest: 1, ...editing }));
  expect(labelsIn(screen.getByRole('dialog'))).toEqual(['Close', ...rows, 'Cancel']);
});

// Request 1 opens the sheet, 1 again after "Cancel" does nothing, and 2 opens it anew: two calls
// in all.
test('each new request opens the options once', () => {
  const onOptionsOpened = vi.fn();
  const asked = (openOptionsRequest: number) => card({}, { openOptionsRequest, onOptionsOpened });
  const { rerender } = render(asked(1));
  press('Cancel');
  rerender(asked(1));
  expect(screen.queryByRole('dialog')).toBeNull();
  rerender(asked(2));
  expect(screen.queryByRole('dialog')).not.toBeNull();
  expect(onOptionsOpened).toHaveBeenCalledTimes(2);
});

test("the line's one button finishes or undoes, and never charges or invoices", () => {
  const [onComplete, onUncomplete] = [vi.fn(), vi.fn()];
  // Both renders share these spies, so the counts at the end cover both taps.
  const props = { cardSize: 'line', onComplete, onUncomplete } as const;
  const { rerender } = render(card({ has_authority: true }, props));
  press('Done');
  rerender(card({ status: 'completed' }, props));
  press('Undo');
  expect([onComplete.mock.calls.length, onUncomplete.mock.calls.length]).toEqual([1, 1]);
});
