/*
 * Follows the bank offer from a stored 'on' to its dismissal, with the owner's role changed on the
 * way.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test } from 'vitest';
import { bundledConfig, setRegionConfigInForce } from '@/core/backend/state';
import { setCachedCountry, setCachedRole } from '@/core/identity';
import { storage } from '@/platform/storage';
import { BANK_OFFER_PART, useBankFeedOffer } from './bankOffer';
import { firstRunKey, saveFirstRunValue } from '@/app/firstRun/firstRun';

test('an American owner is offered bank feeds once', async () => {
  setRegionConfigInForce(bundledConfig('US'));
  setCachedCountry('US');
  setCachedRole('admin');
  // The flag must be stored before the hook mounts, as the hook reads it then and shows the offer
  // only for 'on'.
  await saveFirstRunValue('olive', BANK_OFFER_PART, 'on');
  const { result, rerender } = renderHook(() => useBankFeedOffer('olive'));
  await waitFor(() => expect(result.current.visible).toBe(true));
  setCachedRole('office');
  // The role is read during render and isn't state, so changing it shows only after a rerender.
  rerender();
  expect(result.current.visible).toBe(false);
  setCachedRole('admin');
  act(() => result.current.close('dismiss'));

  expect(result.current.visible).toBe(false);
  const kept = () => storage.get(firstRunKey('olive', BANK_OFFER_PART));
  // `close` doesn't wait for its write, so the stored value is polled.
  await waitFor(async () => expect(await kept()).toBe('off'));
});
