import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { links } from '@/platform/links';
import { storefront } from '@/platform/storefront';
import { openPurchaseDestination, useStorePurchase } from './storePurchase';

const app = vi.hoisted(() => ({ enter: (_state: string) => {} }));
vi.mock('@/platform/appState', () => ({
  onAppStateChange(listener: typeof app.enter) {
    app.enter = listener;
    return () => {};
  },
}));

test.each([
  ['web', null, true],
  ['ios', 'USA', true],
  ['ios', 'AUS', false],
  ['ios', null, false],
  ['android', 'USA', false],
])('on %s in the store of %s the page opens: %s', async (platform, country, opens) => {
  vi.stubEnv('EXPO_PUBLIC_SITE_URL', 'https://site.example');
  Object.assign(storefront, { platform, readCountry: async () => country });
  const open = vi.spyOn(links, 'open').mockReset().mockResolvedValue();
  expect(await openPurchaseDestination('texts')).toBe(opens);
  expect(open.mock.calls).toEqual(opens ? [['https://site.example/account/texts']] : []);
});

test("only the newest answer about the store counts, and none from before the app's absence", async () => {
  const answers: ((country: string) => void)[] = [];
  let changeStore = () => {};
  storefront.platform = 'ios';
  storefront.readCountry = () => new Promise((answer) => answers.push(answer));
  storefront.onCountryChange = (listener) => {
    changeStore = listener;
    return () => {};
  };
  const { result } = renderHook(useStorePurchase);

  act(() => app.enter('background'));
  await act(async () => answers[0]!('USA'));
  expect(result.current).toBe(false);

  act(() => app.enter('active'));
  await act(async () => answers[1]!('USA'));
  expect(result.current).toBe(true);

  act(changeStore);
  act(changeStore);
  await act(async () => answers[3]!('AUS'));
  await act(async () => answers[2]!('USA'));
  expect(result.current).toBe(false);
});
