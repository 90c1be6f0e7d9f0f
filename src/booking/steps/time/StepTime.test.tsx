import { cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ScrollHandle } from '@/app/ui/KeyboardSafeScrollView';
import { setCachedCountry } from '@/core/identity';
import type { SlotOption } from '@/scheduling/slotOption';
import { press } from '../../../../tests/support/taps.ts';
import { uncheckedQuickAddSlot } from '../../day/uncheckedSlot';
import { StepTime } from './StepTime';
import type { AgreedTimeClash, ManualTime, SeriesGuard, StepTimeProps } from './types';
import { useScrollToSuggestion } from './useScrollToSuggestion';

const aSlot = (fields: Partial<SlotOption> = {}): SlotOption => ({
  ...uncheckedQuickAddSlot(),
  key: 'start',
  label: 'Start of Day',
  window: '~ 07:40 - 08:25',
  flags: [],
  ...fields,
});
const slot = aSlot();
const clash = aSlot({ diagnostics: [{ code: 'cannot_reach_pin', jobId: 'job', minutes: 11.2 }] });

const aStep = (fields: Partial<StepTimeProps> = {}): StepTimeProps => ({
  date: '2025-03-04',
  slotOptions: [slot],
  selectedSlot: slot,
  suggestedSlotKey: 'start',
  setSelectedSlot: vi.fn(),
  onConfirm: vi.fn(),
  onBack: vi.fn(),
  ...fields,
});
const manual = (fields: Partial<ManualTime> = {}) => ({
  manualTime: { enabled: true, text: '09:30', onToggle: vi.fn(), onChange: vi.fn(), ...fields },
});
const agreed = (fields: Partial<AgreedTimeClash> = {}) => ({
  agreedTime: {
    clientName: 'Rae',
    agreedLabel: '~09:00',
    slotLabel: '~09:16',
    acknowledged: false,
    onAcknowledge: vi.fn(),
    ...fields,
  },
});
const series = (state: SeriesGuard['state'], fields: Partial<SeriesGuard> = {}) => ({
  seriesGuard: {
    state,
    notice: state === 'ready' ? 'Nora already has weekly Mowing' : null,
    choice: null,
    onMove: vi.fn(),
    onAdd: vi.fn(),
    onKeep: vi.fn(),
    onRetry: vi.fn(),
    ...fields,
  },
});

function show(fields: Partial<StepTimeProps> = {}) {
  const props = aStep(fields);
  render(<StepTime {...props} />);
  return props;
}
const confirmButton = () => screen.getAllByRole('button').at(-1)!;

beforeEach(() => setCachedCountry('AU'));
afterEach(cleanup);

test.each<[string, Partial<StepTimeProps>, boolean]>([
  ['a chosen slot', {}, true],
  ['no slot', { selectedSlot: null }, false],
  ['a day that is being read', { scheduleLoading: true }, false],
  ['a day that couldn’t be read', { scheduleError: true }, true],
  ['a save under way', { loading: true }, false],
  ['a wrong manual time', manual({ error: 'Enter a valid time' }), false],
  ['a series check under way', series('loading', { choice: 'add' }), false],
  ['an unknown series', series('unknown', { choice: 'move' }), false],
  ['an unknown series, adding', series('unknown', { choice: 'add' }), true],
  ['a series, no choice', series('ready'), false],
  ['a series, moving', series('ready', { choice: 'move' }), true],
  ['another time than agreed', agreed(), false],
  ['another time, accepted', agreed({ acknowledged: true }), true],
  [
    'a saved booking, whatever lacks',
    { recoveringSavedBooking: true, selectedSlot: null, ...agreed() },
    true,
  ],
  ['a saved booking being retried', { recoveringSavedBooking: true, loading: true }, false],
])('confirming with %s', (_case, fields, isPossible) => {
  const { onConfirm } = show(fields);
  fireEvent.click(confirmButton());
  expect(onConfirm).toHaveBeenCalledTimes(Number(isPossible));
});

test.each<[string, Partial<StepTimeProps>]>([
  [
    'Confirm Booking',
    { selectedSlot: aSlot({ diagnostics: [{ code: 'travel_unknown', jobId: 'job', minutes: 0 }] }) },
  ],
  ['Book anyway', { selectedSlot: clash }],
  ['Next', { selectedSlot: clash, confirmLabel: 'Next' }],
  ['Move that series to this day', { confirmLabel: 'Next', ...series('ready', { choice: 'move' }) }],
  ['Retry saved booking', { recoveringSavedBooking: true, ...series('ready', { choice: 'move' }) }],
])('the button reads "%s"', (label, fields) => {
  show(fields);
  expect(confirmButton().textContent).toBe(label);
});

test.each<[string, Partial<StepTimeProps>]>([
  ['No jobs booked', {}],
  ['3 jobs · $181 · ~2h 30m', { existingJobCount: 3, existingJobRevenue: 180.5, existingJobMinutes: 150 }],
  ['1 job · ~30m', { existingJobCount: 1, existingJobRevenue: 0, existingJobMinutes: 30 }],
  ['Availability not checked', { scheduleError: true }],
])('the day’s line reads "%s"', (text, fields) => {
  show(fields);
  expect(screen.getByText(text).parentElement!.textContent).toContain('Tuesday 4 Mar');
});

const anchor = (name: string, time: string) => ({ id: name, name, time });

test.each<[string, Partial<SlotOption>]>([
  ['Start of Day, ~ 07:40 - 08:25, Suggested', {}],
  [
    "Start of Day, Time to confirm, Doesn't fit the day, Manual placement · check the timing",
    { flags: ['manual'], window: 'Time to confirm' },
  ],
  [
    'Book without checking times, Time to confirm, Unchecked, Availability unchecked · review the run when you reconnect',
    { ...uncheckedQuickAddSlot(), key: 'start' },
  ],
  [
    'Start of Day, ~ 07:40 - 08:25, Suggested, Travel is estimated. Check the address and allow extra time.',
    {
      diagnostics: ['job', 'next'].map((jobId) => ({ code: 'travel_unknown', jobId, minutes: 0 })),
    },
  ],
  ['After Gus · 7:00 am, ~ 07:40 - 08:25, Suggested', { afterAnchor: anchor('Gus', '07:00') }],
  [
    'Before Uma · 1:00 pm, 07:40 - 08:25, Suggested, The surrounding work misses a locked appointment by 12 min., 7:40 am · Locked',
    {
      ...clash,
      fixed_start_time: '07:40',
      afterAnchor: anchor('Gus', '07:00'),
      beforeAnchor: anchor('Uma', '13:00'),
    },
  ],
])('a slot is read out as "%s"', (name, fields) => {
  const shown = aSlot(fields);
  const { setSelectedSlot } = show({ slotOptions: [aSlot({ key: 'end', label: 'End of Day' }), shown] });
  press(name);
  press('End of Day, ~ 07:40 - 08:25');
  expect(setSelectedSlot).toHaveBeenNthCalledWith(1, shown);
});

test.each<[string, Partial<StepTimeProps>, string[]]>([
  [
    'a series',
    series('ready'),
    ['Move that series to this day', 'Add another series', 'Keep the existing one'],
  ],
  [
    'one that can’t move',
    series('ready', { allowMove: false }),
    ['Add another series', 'Keep the existing one'],
  ],
  ['an unknown one', series('unknown'), ['Retry', 'Add another series']],
  ['another time than agreed', agreed(), ['Book at ~09:16']],
  ['a slot without a time', agreed({ slotLabel: null }), []],
])('the answers to %s', (_case, fields, answers) => {
  show({ slotOptions: [], ...fields });
  const names = screen.getAllByRole('button').map((button) => button.textContent.replace(/[^ -~]/g, ''));
  expect(names).toEqual([...answers, 'Back', 'Confirm Booking']);
});

test('what is tapped and typed reaches the host', () => {
  const [onRetrySchedule, setAssignedTo, onChange] = [vi.fn(), vi.fn(), vi.fn()];
  const { manualTime, seriesGuard, agreedTime } = show({
    ...manual(),
    ...series('ready'),
    ...agreed(),
    scheduleError: true,
    onRetrySchedule,
    operators: ['Sam', 'Tom'].map((name) => ({ user_id: name.toLowerCase(), display_name: name })),
    setAssignedTo,
    missingRescheduleLength: { value: '', onChange },
  });
  for (const [name, told] of [
    [/Tap to retry/, onRetrySchedule],
    ['Book at ~09:16', agreedTime!.onAcknowledge],
    ['Move that series to this day', seriesGuard!.onMove],
    ['Add another series', seriesGuard!.onAdd],
    ['Keep the existing one', seriesGuard!.onKeep],
  ] as const) {
    press(name);
    expect(told).toHaveBeenCalledOnce();
  }
  press('Tom');
  fireEvent.click(screen.getByRole('checkbox', { name: 'Manual time' }));
  fireEvent.change(screen.getByDisplayValue('09:30'), { target: { value: '2 PM' } });
  fireEvent.change(screen.getByLabelText('How long does it take? (min)'), { target: { value: '45' } });
  expect(setAssignedTo).toHaveBeenCalledWith('tom');
  expect(manualTime!.onToggle).toHaveBeenCalledOnce();
  expect(manualTime!.onChange).toHaveBeenCalledWith('2 PM');
  expect(onChange).toHaveBeenCalledWith('45');
});

test('a saved booking can only be retried', () => {
  show({ recoveringSavedBooking: true, ...manual(), ...series('ready'), ...agreed() });
  const controls = [...screen.getAllByRole('button'), screen.getByRole('checkbox')];
  expect(controls.filter((control) => !control.hasAttribute('aria-disabled'))).toEqual([confirmButton()]);
  expect(screen.getByDisplayValue<HTMLInputElement>('09:30').readOnly).toBe(true);
  expect(screen.queryByText(/already has|agreed to/)).toBeNull();
});

test('a saved booking from an earlier opening doesn’t wait for a day that nobody reads', () => {
  show({ recoveringSavedBooking: true, scheduleLoading: true, slotOptions: [] });
  expect(screen.queryByText(/Loading|No slots|No jobs/)).toBeNull();
});

test('the list scrolls to a suggestion that is out of sight, once for each day', () => {
  const scrollTo = vi.fn();
  const { result, rerender } = renderHook(useScrollToSuggestion, { initialProps: aStep() });
  result.current.list.current = { scrollTo } as Partial<ScrollHandle> as ScrollHandle;
  function placed(offset: number, fields: Partial<StepTimeProps>) {
    scrollTo.mockClear();
    rerender(aStep(fields));
    result.current.onSuggestionPlaced(offset);
    return scrollTo.mock.lastCall?.[0].y;
  }
  expect(placed(400, manual())).toBeUndefined();
  expect(placed(0, {})).toBeUndefined();
  expect(placed(400, {})).toBe(100);
  expect(placed(500, {})).toBeUndefined();
  expect(placed(360, { date: '2025-03-05' })).toBeUndefined();
  expect(placed(500, { date: '2025-03-06' })).toBe(200);
});

test('a question that takes the list’s room leaves the suggestion in sight, unless another slot is chosen', () => {
  const scrollTo = vi.fn();
  const { result, rerender } = renderHook(useScrollToSuggestion, { initialProps: aStep() });
  result.current.list.current = { scrollTo } as Partial<ScrollHandle> as ScrollHandle;
  result.current.onListSized(560);
  result.current.onSuggestionPlaced(300);
  expect(scrollTo).not.toHaveBeenCalled();

  result.current.onListSized(320);
  expect(scrollTo).toHaveBeenCalledExactlyOnceWith({ y: 100, animated: true });

  rerender(aStep({ selectedSlot: aSlot({ key: 'end' }) }));
  result.current.onListSized(280);
  expect(scrollTo).toHaveBeenCalledOnce();
});
