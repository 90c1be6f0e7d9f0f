import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';
import { clearAllAuthCaches } from '@/core/identity';
import {
  alertItemCount,
  AlertsProvider,
  type AttentionAlert,
  useAlerts,
  visibleAlertsForFinances,
} from './alertStore';

const alert = (key: AttentionAlert['key'], count?: number, title = key as string): AttentionAlert => ({
  key,
  title,
  count,
  target: { screen: 'JobHistory', params: { tab: 'payments' } },
  dismissable: false,
});

let store: { current: ReturnType<typeof useAlerts> };
beforeEach(() => {
  store = renderHook(useAlerts, { wrapper: AlertsProvider }).result;
});
const receive = (...alerts: AttentionAlert[]) => act(() => store.current.setAlerts(alerts));

test('a list that says the same again is not news', () => {
  receive(alert('owed', 2));
  act(() => store.current.markSeen());
  const before = store.current;
  receive(alert('owed', 2));
  expect(store.current).toBe(before);

  receive(alert('owed', 2, 'Dos facturas'));
  expect(store.current.unseen).toBe(true);
});

test('what waits is told once, but not payments that were never set up', () => {
  receive(alert('payments_setup', 1));
  expect(store.current.flashText).toBeNull();
  receive(alert('not_done', 1), alert('payments_setup', 1), alert('owed', 3));
  expect(store.current.flashText).toBe('not_done  ·  owed');

  act(() => store.current.dismissFlash());
  receive(alert('owed', 4));
  expect(store.current.flashText).toBeNull();
});

test('who comes back to the home screen is not told of what they have dealt with meanwhile', () => {
  receive(alert('owed', 46, '46 invoices'), alert('quotes', 1));
  receive(alert('owed', 22, '22 invoices'));
  expect(store.current.flashText).toBe('22 invoices');
  receive();
  expect(store.current.flashText).toBeFalsy();
});

test('the next member on the phone is not told what the last one may see', () => {
  receive(alert('owed', 3));
  act(clearAllAuthCaches);
  expect(store.current.flashText).toBeNull();
});

test.each([
  ['a declined payment is owed too', [alert('owed', 3), alert('declined', 2)], 3],
  ['a broken bank connection is one thing', [alert('bank_broken'), alert('quotes', 2)], 3],
])('%s', (_case, alerts, expected) => {
  expect(alertItemCount(alerts)).toBe(expected);
});

test('who may not see the finances is not told of money', () => {
  const keys = ['not_done', 'owed', 'declined', 'quotes', 'seasonal', 'bank', 'bank_broken'] as const;
  const alerts = [...keys, 'bank_unavailable' as const, 'email_undelivered' as const].map((key) =>
    alert(key),
  );
  const visible = visibleAlertsForFinances(alerts, false).map(({ key }) => key);
  expect(visible).toEqual(['not_done', 'quotes', 'email_undelivered']);
});
