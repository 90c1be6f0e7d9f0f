import { expect, test } from 'vitest';
import { setClock } from '../../tests/support/clock.ts';
import { smartCompletedAt } from './completedAt';

const NOW = '2025-04-06T23:40:00.000Z';

test.each([
  ['today’s job', { scheduled_date: '2025-04-07' }, NOW],
  ['yesterday’s: at 17:00 then', { scheduled_date: '2025-04-06' }, '2025-04-06T07:00:00.000Z'],
  ['yesterday’s, started today', { scheduled_date: '2025-04-06', started_at: '2025-04-06T23:00:00Z' }, NOW],
  [
    'a stopped timer',
    { scheduled_date: '2025-04-06', completed_at: '2025-04-06T01:00:00Z' },
    '2025-04-06T01:00:00Z',
  ],
  [
    'a timer stopped before it moved to today',
    { scheduled_date: '2025-04-07', completed_at: '2025-04-06T01:00:00Z' },
    NOW,
  ],
  ['an unreadable day', { scheduled_date: '2025-00-99' }, NOW],
])('when was it completed: %s', (_case, job, time) => {
  setClock('2025-04-07T09:40[Australia/Brisbane]');
  expect(smartCompletedAt(job)).toBe(time);
});

test.each([
  ['still today there', '2025-04-06', NOW],
  ['yesterday there: at its 17:00', '2025-04-05', '2025-04-05T23:00:00.000Z'],
])('in the business’s zone: %s', (_case, scheduled_date, time) => {
  setClock('2025-04-07T09:40[Australia/Brisbane]');
  expect(smartCompletedAt({ scheduled_date }, 'America/Denver')).toBe(time);
});
