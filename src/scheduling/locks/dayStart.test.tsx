import { cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { setCachedBusinessId } from '@/core/identity';
import { storage } from '@/platform/storage';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { resolveDayStartTime, useDayStartTime } from './dayStart';

const backend = freshBackend();
freshPhone(backend);
afterEach(cleanup);

const setProfile = (start: string) =>
  backend.regions.AU.db.query('update profiles set default_start_time = $1 where id = $2', [
    start,
    people.owner.id,
  ]);

test.each([
  ['as the profile says', '7:30', '{"default_start_time":"08:00"}', '09:00', '7:30'],
  ['as the phone last saw it', '08:15:00', '{"default_start_time":"08:00"}', '09:00', '08:00'],
  ['as the screen knows it', '24:00', '"08:00"', '09:00', '09:00'],
  ['as usual', '7:5', 'damaged', '25:00', '07:30'],
])('the day starts %s', async (_case, profile, kept, fallback, expected) => {
  await setProfile(profile);
  await storage.set('tavrel_cached_profile', kept);
  expect(await resolveDayStartTime(fallback)).toBe(expected);
});

test('signed out, nobody is asked', async () => {
  await setProfile('06:00');
  setCachedBusinessId(null);
  expect(await resolveDayStartTime(null)).toBe('07:30');
});

test('a late answer for another screen state is dropped', async () => {
  await setProfile('none');
  const first = backend.faults.next({ path: '/rest/v1/profiles' }, 'stall');
  const { result, rerender } = renderHook(useDayStartTime, { initialProps: '08:00' });
  expect(result.current).toBe('08:00');
  rerender('09:00');
  await waitFor(() => expect(result.current).toBe('09:00'));
  first.release();
  await new Promise((done) => setTimeout(done, 50));
  expect(result.current).toBe('09:00');
});
