import { expect, test, vi } from 'vitest';
import { setCachedRole, setCachedUserId } from '@/core/identity';
import type { CrashService } from '@/platform/crashes/types';
import {
  captureError,
  classifyUserVisibleError,
  initCrashReporting,
  looksLikeError,
  reportAccessToken,
  reportUserVisibleError,
} from './crash';
import { logger } from './logger';

const service = vi.hoisted(() => ({ start: vi.fn<CrashService['start']>(), capture: vi.fn() }));
vi.mock('@/platform/crashes', () => ({ crashService: service }));

test('crashes are reported once there is an address, with who was signed in at that moment', () => {
  initCrashReporting();
  captureError(new Error('too early'));
  expect(service.start).not.toHaveBeenCalled();

  vi.stubEnv('EXPO_PUBLIC_CRASH_REPORT_ADDRESS', 'https://key@crashes.example/1');
  initCrashReporting();
  initCrashReporting();
  vi.unstubAllEnvs();
  expect(service.start).toHaveBeenCalledOnce();
  const { currentTags, ...options } = service.start.mock.lastCall![0];
  expect(options).toEqual({
    address: 'https://key@crashes.example/1',
    environment: 'development',
    tracedShare: 0.1,
    tags: { ota_update: 'embedded', ota_channel: 'none', runtime: 'unknown' },
  });
  const tags = { user_id: 'signed-out', business_id: 'none', role: 'unknown', country: 'unknown' };
  expect(currentTags()).toEqual({ ...tags, region: 'AU' });
  setCachedUserId('olive');
  setCachedRole('admin');
  expect(currentTags()).toMatchObject({ user_id: 'olive', role: 'admin' });

  captureError('boom', { step: 2 });
  expect(service.capture.mock.calls).toEqual([['boom', { step: 2 }]]);
});

test.each([
  ['Could not save', undefined, true],
  ['Saved', "We couldn't reach them", true],
  ['Saved', 'We couldn’t reach them', false],
  ['3 errors', 'failing', false],
  ['undefined', 'all is well', false],
  ['Notice', 'Hi [object Object]', true],
  ['Notice', 'Your finances are ready', false],
])('"%s", "%s" reads like an error: %s', (title, message, expected) => {
  expect(looksLikeError(title, message)).toBe(expected);
});

test.each([
  ["Cannot read properties of undefined (reading 'id')", 'client_bug'],
  ["Cannot read property 'id' of null", 'client_bug'],
  ["Property 'route' doesn't exist", 'client_bug'],
  ['Total: $NaN', 'client_bug'],
  ['Session expired', 'user_visible_error'],
])('"%s" is a %s', (text, expected) => {
  expect(classifyUserVisibleError(text)).toBe(expected);
});

test('an error that the user reads is logged once a minute on each surface', () => {
  const logEvent = vi.spyOn(logger, 'logEvent');
  const report = (surface: 'toast' | 'dialog', title: string, message: string, seconds: number) =>
    reportUserVisibleError(surface, title, message, seconds * 1000);

  expect(report('toast', 'Not sent', 'Try  again', 0)).toBe(true);
  expect(report('toast', 'Not sent ', ' Try again', 59)).toBe(false);
  expect(report('dialog', 'Not sent', 'Try again', 59)).toBe(true);
  expect(report('toast', 'Not sent', 'Try again', 60)).toBe(true);
  expect(report('toast', '', 'No!', 60)).toBe(false);
  expect(logEvent.mock.calls).toHaveLength(3);
  expect(logEvent.mock.calls[0]).toEqual([
    'user_visible_error',
    { surface: 'toast', message: 'Not sent · Try again', classification: 'user_visible_error' },
  ]);

  for (let number = 0; number < 200; number++) report('toast', '', `text ${number}`, 61);
  expect(report('toast', 'Not sent', 'Try again', 62)).toBe(true);
});

test.each([
  ['signed in', async () => ({ data: { session: { access_token: 'jwt' } }, error: null }), 'jwt'],
  ['signed out', async () => ({ data: { session: null }, error: null }), null],
  ['unreadable', async () => Promise.reject(new Error('locked')), null],
  ['never told', () => new Promise(() => {}), null],
])('the token for a report, %s', async (_case, getSession, expected) => {
  expect(await reportAccessToken(getSession as never, 20)).toBe(expected);
});
