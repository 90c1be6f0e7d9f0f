import { cleanup, render, screen, waitFor } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { press } from '../../../tests/support/taps.ts';
import { ClockPinModal } from './ClockPinModal';
import { hashPin } from './hashPin';

const WRONG = "That PIN isn't right";
const LOCKED = 'Too many tries — wait a minute';

beforeEach(() => void vi.spyOn(Date, 'now').mockReturnValue(0));
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

function open(props: Partial<ComponentProps<typeof ClockPinModal>>) {
  const pad = (changes: typeof props = {}) => (
    <ClockPinModal
      visible
      mode="verify"
      title="Clock in?"
      salt="kit"
      onClose={() => {}}
      {...props}
      {...changes}
    />
  );
  const { rerender } = render(pad());
  return (changes: typeof props) => rerender(pad(changes));
}

async function type(pin: string): Promise<void> {
  for (const digit of pin) press(digit);
  await waitFor(() => expect(screen.getByRole('progressbar').getAttribute('aria-valuenow')).toBe('0'));
}
const says = (text: string) => expect(screen.getByRole('alert').textContent).toBe(text);

test('five wrong PINs in a row close the pad for a minute, also when it is opened again', async () => {
  const onSuccess = vi.fn();
  const change = open({ pinHash: await hashPin('0482', 'kit'), onSuccess });
  for (let miss = 1; miss < 5; miss += 1) {
    await type('1111');
    says(WRONG);
  }
  press('1');
  says('');
  press('Delete');
  await type('2222');
  says(LOCKED);

  change({ visible: false });
  change({ visible: true });
  says('');
  await type('0482');
  says(LOCKED);
  expect(onSuccess).not.toHaveBeenCalled();

  vi.mocked(Date.now).mockReturnValue(60_000);
  await type('1111');
  says(WRONG);
  for (const digit of '04829') press(digit);
  await waitFor(() => expect(onSuccess).toHaveBeenCalledOnce());
});

test('a PIN is chosen by typing it twice, and again when it could not be saved', async () => {
  const onSet = vi.fn();
  const change = open({ mode: 'set', onSet });
  await type('0000');
  screen.getByText('Enter it again to confirm');
  await type('0001');
  says("PINs didn't match — start again");
  screen.getByText('Choose a 4-digit PIN');

  const choose = async () => {
    await type('0000');
    for (const digit of '0000') press(digit);
  };
  await choose();
  await waitFor(() => expect(onSet).toHaveBeenCalledOnce());
  expect(onSet).toHaveBeenCalledWith('0000', await hashPin('0000', 'kit'));
  change({ externalError: 'No signal' });
  says('No signal');
  change({ externalError: null });
  await choose();
  await waitFor(() => expect(onSet).toHaveBeenCalledTimes(2));
});

test('a PIN that is typed as the pad closes counts for nothing', async () => {
  const onSuccess = vi.fn();
  const change = open({ pinHash: await hashPin('0482', 'kit'), onSuccess });
  for (const digit of '0482') press(digit);
  change({ visible: false });
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(onSuccess).not.toHaveBeenCalled();
});

test('the same PIN of two members is stored differently', async () => {
  expect(await hashPin('0482', 'kit')).toMatch(/^[0-9a-f]{64}$/);
  expect(await hashPin('0482', 'kit')).not.toBe(await hashPin('0482', 'tom'));
});
