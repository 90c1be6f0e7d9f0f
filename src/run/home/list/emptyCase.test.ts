import { expect, test } from 'vitest';
import { emptyCaseOf } from './emptyCase';

const QUIET_DAY = {
  counts: { pending: 0, completed: 0 },
  hasDayJobs: true,
  isLoading: false,
  isOffline: false,
  profile: { business_name: 'Sam’s Mowing' },
  activeClientCount: 4,
  isGuideActive: false,
};

test.each([
  ['all is done', { counts: { pending: 0, completed: 2 } }, 'allDone'],
  ['nothing is booked', {}, 'noJobs'],
  ['the clients are not counted yet', { activeClientCount: null }, 'noJobs'],
  ['there are no clients', { activeClientCount: 0 }, 'noClients'],
  ['the guide asks for the first client already', { activeClientCount: 0, isGuideActive: true }, 'guided'],
  ['the business has no name', { activeClientCount: 0, profile: {} }, 'noBusiness'],
  ['the profile is on its way', { profile: null }, 'loading'],
  ['the phone’s copy alone has none', { isOffline: true, profile: null }, 'unknown'],
  ['the day’s jobs are on their way', { hasDayJobs: false, isLoading: true }, 'loading'],
  ['the day’s jobs could not be read', { hasDayJobs: false }, 'unknown'],
])('an empty run when %s', (_case, facts, expected) => {
  expect(emptyCaseOf('pending', { ...QUIET_DAY, ...facts })).toBe(expected);
});
