/*
 * These cases pin down how a crew action turns one job into a change, an "already" or a refusal,
 * and how the changes become notices. Crews are written as short strings, parsed by `crew` and
 * laid over a database fixture by `job`, and `plan` runs one action over the result. Two tables
 * cover the jobs that change and those left alone. The remaining tests check the opening ticks,
 * the people on offer and who is told what.
 */
import { expect, test } from 'vitest';
import type { TeamMember } from '@/core/teamDirectory';
import { formatJobFromDB, type Job } from '@/jobs/job';
import { aJob } from '../../../tests/support/records';
import { assignPeople, openingTicks } from './people';
import { planAssign } from './planAssign';
import { assignmentPushes } from './pushes';
import type { AssignAction, JobCrew } from './types';

/** "Al+Bo": Al leads and Bo helps. */
function crew(names: string): JobCrew {
  // An empty string splits to one empty part, so "" gives neither worker, and "+Bo" gives a helper
  // with no main worker.
  const [lead, helper] = names.split('+');
  return { assigned_to: lead || null, helper_id: helper || null };
}
/**
 * `more` is spread last, so a case can override any fixture field, including the id that the visit
 * set looks for.
 */
const job = (names: string, more: Partial<Job> = {}) => ({
  ...formatJobFromDB(aJob()),
  ...crew(names),
  ...more,
});
/**
 * Names equal ids here, so a reason can be matched on "Al" or "Bo". Only a job whose id is
 * "arrived" has an open visit.
 */
const plan = (action: AssignAction, id: string | null, jobs: Job[]) =>
  planAssign(action, jobs, { id, name: id ?? '' }, (name) => name, new Set(['arrived']));

/**
 * This start makes the job count as on site, which blocks a new main worker but not a change of
 * helper.
 */
const started = { started_at: '2025-01-06T08:00:00Z' };
/** The timer was started before the job was moved to its present day. */
const startedOnFriday = { started_at: '2025-01-03T08:00:00Z' };
/**
 * This status locks the helper, yet a new main worker can still be given the job.
 */
const paid = { payment_status: 'prepaid' } as const;

// Each row reads action, person, crew before, extra fields, crew after, and the one helper counter
// that must be 1. Taking Al off the paid "Al+Bo" clears both places, because removing the main
// worker goes through `give`, which never looks at payment.
test.each([
  ['give', 'Cy', 'Al+Bo', paid, 'Cy+Bo', 'helperKept'],
  ['give', 'Bo', 'Al+Bo', {}, 'Bo', 'helperPromoted'],
  ['give', 'Bo', 'Al', startedOnFriday, 'Bo', null],
  ['give', null, 'Al+Bo', {}, '', 'helperDropped'],
  ['takeOff', 'Al', 'Al+Bo', paid, '', 'helperDropped'],
  ['takeOff', 'Bo', 'Al+Bo', started, 'Al', null],
  ['addHelper', 'Bo', 'Al', started, 'Al+Bo', null],
  ['removeHelper', null, 'Al+Bo', { payment_status: 'refunded' }, 'Al', null],
] as const)('%s %s on "%s" %o gives "%s"', (action, id, from, more, to, counter) => {
  // One job goes in, so exactly one change must come out.
  const { changes, helperKept, helperPromoted, helperDropped } = plan(action, id, [job(from, more)]);
  expect(changes).toMatchObject([{ from: crew(from), to: crew(to) }]);
  // Counters at zero are filtered out, so a null in the table asserts that none of the three
  // moved.
  const counted = Object.entries({ helperKept, helperPromoted, helperDropped }).filter(([, count]) => count);
  expect(counted).toEqual(counter ? [[counter, 1]] : []);
});

// The rows also fix the order of the checks: "already" wins over being on site or paid, and an
// existing helper is reported before the payment lock. Giving "+Bo" to nobody is "already", since
// only the main worker is compared.
test.each([
  ['give', 'Al', 'Al', started, 'already'],
  ['give', null, '+Bo', {}, 'already'],
  ['give', 'Bo', 'Al', started, 'On site now'],
  ['takeOff', 'Al', 'Al', { id: 'arrived' }, 'On site now'],
  ['takeOff', 'Bo', 'Al+Bo', paid, 'Paid or'],
  ['takeOff', 'Cy', 'Al+Bo', {}, 'already'],
  ['addHelper', 'Bo', 'Al+Bo', paid, 'already'],
  ['addHelper', 'Al', 'Al', {}, 'Al is already the main'],
  ['addHelper', 'Al', '', {}, 'No main worker'],
  ['addHelper', 'Cy', 'Al+Bo', paid, 'Already has Bo'],
  ['addHelper', 'Bo', 'Al', paid, 'Paid or'],
  ['removeHelper', null, 'Al', paid, 'already'],
] as const)('%s %s leaves "%s" %o alone: %s', (action, id, from, more, why) => {
  // An empty `changes` alone would not tell a refusal from a job that needs nothing, so the last
  // column separates the two.
  const { changes, already, skipped } = plan(action, id, [job(from, more)]);
  expect(changes).toEqual([]);
  expect(already ? 'already' : skipped[0]?.reason).toContain(why);
});

test('the opening worker’s jobs are those they lead', () => {
  // "Bo+Al" has Al only as helper, so it must not be ticked for Al. Null picks the free job, and
  // undefined matches nothing because a missing worker is compared as null.
  const jobs = ['Al', 'Bo+Al', ''].map((names) => job(names, { id: names || 'free' }));
  expect(['Al', null, undefined].map((id) => [...openingTicks(jobs, id)])).toEqual([['Al'], ['free'], []]);
});

test('work can go to active members outside the office, and the owner is "Me" only to themselves', () => {
  // Dot is active but in the office and Sol is inactive, so each is ruled out by a different
  // condition.
  const directory = [
    ['Zoe', 'admin', true],
    ['Dot', 'office', true],
    ['Sol', 'operator', false],
    ['Émile', 'operator', true],
  ].map(([name, role, is_active]) => ({ user_id: name, display_name: name, role, is_active }) as TeamMember);
  // These stand in when the directory is null. Dot has a name but is neither in the crew ids nor
  // the owner, so the fallback drops her too.
  const names = new Map(['Dot', 'Émile'].map((name) => [name, name]));
  const offered = (team: TeamMember[] | null, viewer: string) =>
    assignPeople(team, names, ['Émile'], 'Zoe', viewer).map(({ name }) => name);
  // "Émile" must sort before "Zoe", which a plain comparison of character codes would reverse.
  expect(offered(directory, 'Zoe')).toEqual(['Me', 'Émile']);
  expect(offered(directory, 'Dot')).toEqual(['Émile', 'Zoe']);
  expect(offered(null, 'Zoe')).toEqual(['Me', 'Émile']);
});

test('each member gets one notice, of their gains if they have any', () => {
  // Bo gains twice and loses once, Al loses twice, and Ed stays a helper throughout, so Ed hears
  // nothing. The owner, Dot as the actor and the inactive Sol are left out although their crews
  // change.
  const items = ['Al+Bo>Bo', 'Bo>Cy', 'Al+Ed>Owner+Ed', 'Sol>Bo+Dot'].map((change) => {
    const [from, to] = change.split('>').map(crew);
    return { from: from!, to: to! };
  });
  const told = (movedToName: string | null) =>
    assignmentPushes(items, {
      ownerId: 'Owner',
      actorId: 'Dot',
      date: 'day',
      movedToName,
      inactiveIds: ['Sol'],
    }).map(({ personId, titleKey, params }) => [personId, titleKey, params]);
  // Gainers come first, in the order they first appear, then those who only lose. Bo's count is 2,
  // without the lost job.
  expect(told('Bo')).toEqual([
    ['Bo', 'admin.jobsAssignedToYouTitle', { count: 2, date: 'day' }],
    ['Cy', 'admin.jobsAssignedToYouTitle', { count: 1, date: 'day' }],
    ['Al', 'admin.jobsReassignedTitle', { count: 2, name: 'Bo' }],
  ]);
  // With no single new main worker to name, Al's notice gives the day instead.
  expect(told(null)[2]).toEqual(['Al', 'push.jobRemovedTitle', { count: 2, date: 'day' }]);
});
