import { beforeEach, expect, test, vi } from 'vitest';
import { breadcrumb, getBreadcrumbs } from './breadcrumbs';
import { pushRemote } from './remoteEvents';

vi.mock('./remoteEvents', () => ({ pushRemote: vi.fn() }));
const told = () =>
  vi.mocked(pushRemote).mock.calls.map(([event]) => [event.event_type, event.event_name, event.payload]);

beforeEach(() => vi.mocked(pushRemote).mockClear());

const classified = (classification: string, meta = {}) => ({ ...meta, classification });
test.each([
  ['GET jobs', { status: 200 }, null],
  ['GET jobs', { status: 304 }, classified('protocol_non_2xx', { status: 304 })],
  ['GET jobs', { status: 500 }, classified('request_failure', { status: 500 })],
  ['GET jobs FAIL', { status: 200 }, classified('request_failure', { status: 200 })],
  ['GET jobs FAIL', undefined, classified('request_failure')],
])('the backend hears of the request %s with %j: %j', (msg, meta, payload) => {
  breadcrumb('network', msg, meta);
  expect(getBreadcrumbs().at(-1)).toMatchObject({ cat: 'network', msg, meta });
  expect(told()).toEqual(payload ? [['api_fail', msg, payload]] : []);
});

test('a screen that is shown again within 5 s is told once', () => {
  vi.useFakeTimers();
  for (const seconds of [0, 3, 3]) {
    vi.advanceTimersByTime(seconds * 1000);
    breadcrumb('navigation', 'Home');
  }
  vi.useRealTimers();
  expect(getBreadcrumbs().slice(-3)).toMatchObject([{ msg: 'Home' }, { msg: 'Home' }, { msg: 'Home' }]);
  expect(told()).toEqual([
    ['nav', 'Home', null],
    ['nav', 'Home', null],
  ]);
});

test('the last 100 steps are kept, without personal data', () => {
  for (let step = 1; step <= 150; step++) breadcrumb('action', `step_${step}`, { step, phone: '0412' });
  const trail = getBreadcrumbs();
  expect(trail).toHaveLength(100);
  expect(trail[0]).toMatchObject({ msg: 'step_51', meta: { step: 51, phone: '[PII]' } });
  expect(trail[99]).toMatchObject({ msg: 'step_150' });
});
