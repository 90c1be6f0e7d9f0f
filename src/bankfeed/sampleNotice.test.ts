import { beforeEach, expect, test, vi } from 'vitest';
import { localNotifications } from '@/platform/notifications';
import { phone } from '../../tests/support/pushPhone';
import { sendSampleNotification } from './sampleNotice';

vi.mock('@/platform/push', () => import('../../tests/support/pushPhone'));

const post = vi.spyOn(localNotifications, 'post');
beforeEach(() => {
  phone.reset();
  post.mockReset().mockResolvedValue();
});

const send = () => sendSampleNotification({ title: 'Kim paid', body: 'Sample', focus: 'featured' });

test.each([
  ['granted', 'os', 0],
  ['unasked', 'os', 1],
  ['refused', 'in_app', 1],
  ['refused for good', 'in_app', 0],
] as const)('notices %s: %s', async (permission, expected, timesAsked) => {
  phone.permission = permission;
  expect(await send()).toBe(expected);
  expect(phone.timesAsked).toBe(timesAsked);
  expect(post).toHaveBeenCalledTimes(expected === 'os' ? 1 : 0);
});

test('a notice that the phone can’t show is left to the app', async () => {
  post.mockRejectedValue(new Error('No channel'));
  expect(await send()).toBe('in_app');
});
