/*
 * Takes the card payments hook through its two routes: with a card kit, the wizard hides until the
 * setup sheet closes, and without one, a window is prepared at once and the wizard stays.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { playCardKit } from '../../../../tests/support/cardKit.tsx';
import { findCardKit } from '@/platform/cardKit';
import { externalPage } from '@/platform/externalPage';
import { useCardPaymentsSetup } from './useCardPaymentsSetup';

// With `spy: true` the real functions still run, so `findCardKit` works as usual until the second
// half overrides its result.
vi.mock('@/platform/cardKit', { spy: true });

test('the wizard makes way for the processor’s form, but in a browser nothing delays the page', async () => {
  const { result } = renderHook(() => useCardPaymentsSetup(null, vi.fn()));
  const shown = () => ({ wizard: !result.current.isUnderWay, setup: result.current.sheet.visible });
  playCardKit();
  act(() => result.current.addCardPayments());
  expect(shown()).toEqual({ wizard: false, setup: false });
  act(() => result.current.onWizardGone());
  expect(shown()).toEqual({ wizard: false, setup: true });
  act(() => result.current.sheet.onClose('dismissed'));
  await waitFor(() => expect(shown()).toEqual({ wizard: true, setup: false }));

  vi.mocked(findCardKit).mockReturnValue(null);
  const openWindow = vi.spyOn(externalPage, 'prepare').mockReturnValue();
  // The check sits inside the callback, right after the call, so any wait before the window is
  // prepared fails the test.
  act(() => {
    result.current.addCardPayments();
    expect(openWindow).toHaveBeenCalledOnce();
  });
  expect(shown()).toEqual({ wizard: true, setup: false });
});
