/*
 * Drives the real card and its disclosure sheet inside a real dialog provider, with only the
 * enabling calls mocked. Each test sets the result of `enable` or `resume`, presses buttons by
 * their visible text, and checks the text or the outcome reported to the owner. Returning from the
 * system settings is imitated with a visibility event.
 */
import { act, cleanup, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DialogProvider } from '@/app/ui/dialogs/DialogProvider';
import { links } from '@/platform/links';
import {
  type EnableDialogs,
  enableMileage,
  type MileageEnableResult,
  resumeMileageEnable,
} from '@/utils/mileage/enableMileage';
import { findAndPress, press } from '../../../tests/support/taps.ts';
import { MileageOfferCard } from './MileageOfferCard';

vi.mock('@/utils/mileage/enableMileage', () => ({ enableMileage: vi.fn(), resumeMileageEnable: vi.fn() }));
const enable = vi.mocked(enableMileage);
const resume = vi.mocked(resumeMileageEnable);

/**
 * Shared by all tests, so the calls must be cleared before each one or the "once" checks would
 * count earlier tests.
 */
const owner = { onDismiss: vi.fn(), onDone: vi.fn(), onOpenMileage: vi.fn() };

beforeEach(() => {
  vi.clearAllMocks();
  render(
    <DialogProvider>
      <MileageOfferCard {...owner} />
    </DialogProvider>,
  );
});
afterEach(cleanup);

async function turnOn(result: MileageEnableResult): Promise<void> {
  enable.mockResolvedValue(result);
  await findAndPress('Turn on');
}
/**
 * The async `act` lets the resumed check and its state update settle before the test goes on.
 */
const returnToApp = () => act(async () => void document.dispatchEvent(new Event('visibilitychange')));

test('two quick taps switch mileage on once', async () => {
  // A promise that the test resolves itself keeps the first run pending while the second tap
  // lands.
  const { promise, resolve } = Promise.withResolvers<MileageEnableResult>();
  enable.mockReturnValue(promise);
  press('Turn on');
  // The label has changed by now, but it is the same button, and the second tap must not start
  // another run.
  press('Turning on…');
  expect(enable).toHaveBeenCalledOnce();
  resolve({ kind: 'on', autoTimer: 'turned_on' });
  await screen.findByText(/^Mileage is on\. Your drives are recorded/);
  expect(owner.onDone).toHaveBeenCalledExactlyOnceWith('on');
});

test('a failure is told, and the offer stays', async () => {
  await turnOn({ kind: 'failed' });
  await screen.findByText('Could not save. Check your connection and try again.');
  await screen.findByRole('button', { name: 'Turn on' });
  expect(owner.onDone).not.toHaveBeenCalled();
});

test('an app that can’t record leads to the log with its road distances', async () => {
  await turnOn({ kind: 'lookup_only' });
  await findAndPress('Open Mileage');
  expect(owner.onDone).toHaveBeenCalledExactlyOnceWith('lookup_only_open');
  expect(owner.onOpenMileage).toHaveBeenCalledOnce();
});

test('the card waits for what the owner allows in the system settings', async () => {
  const openSettings = vi.spyOn(links, 'openSettings');
  await turnOn({ kind: 'needs_settings', permission: 'denied' });
  await screen.findByText(/Tavrel can't use your location/);
  press('Open Settings');
  expect(openSettings).toHaveBeenCalledOnce();

  // A second refusal of another sort replaces the text, so the card follows the latest permission.
  resume.mockResolvedValue({ kind: 'needs_settings', permission: 'foreground_only' });
  await returnToApp();
  await screen.findByText(/location needs 'Allow all the time'/);
  // A failed check on return leaves the card waiting, and the next return tries again.
  resume.mockResolvedValue({ kind: 'failed' });
  await returnToApp();
  expect(owner.onDone).not.toHaveBeenCalled();
  // Recording counts as on even though the job timer was left off.
  resume.mockResolvedValue({ kind: 'on', autoTimer: 'left_off' });
  await returnToApp();
  expect(owner.onDone).toHaveBeenCalledExactlyOnceWith('on');
});

/**
 * The card behind the sheet has a "Not now" of its own, so the search is limited to the dialog.
 */
const openSheet = () => within(screen.getByRole('dialog'));

// Each way out has to settle the promise, even unmounting, or the enabling run would wait forever.
test.each([
  ['accepting it', () => press('Turn on recording'), true],
  ['declining it', () => press('Not now', openSheet()), false],
  ['closing its sheet', () => press('Close', openSheet()), false],
  ['a screen that goes away', cleanup, false],
])('%s answers the disclosure', async (_how, answer, expected) => {
  // Kept outside the mock so that the test can await the same promise after it has answered.
  let answered: Promise<boolean> | undefined;
  enable.mockImplementation(async ({ disclosure }: EnableDialogs) => {
    answered = disclosure({ withAutoTimer: true });
    return (await answered) ? { kind: 'on', autoTimer: 'turned_on' } : { kind: 'declined' };
  });
  press('Turn on');
  await screen.findByText('Automatic job timers use your location');
  answer();
  expect(await answered).toBe(expected);
});
