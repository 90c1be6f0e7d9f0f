import { Temporal } from 'temporal-polyfill';
import { expect, test } from 'vitest';
import { getBusinessToday } from '@/core/businessDay';
import { setCachedTzid } from '@/core/identity';
import { freshBackend } from '../../../tests/support/backend.ts';
import { composerPhone, inDays } from '../../../tests/support/composer.ts';
import { sendQueuedMails } from '../../../tests/support/mail.ts';
import { people } from '../../../tests/support/people.ts';
import { sendWaitingTexts, zoneAt } from '../../../tests/support/sms.ts';
import { loadNotify } from './loadNotify';
import { sendNotices } from './sendNotices';

const backend = freshBackend();
const phone = composerPhone(backend);

async function load(jobIds: string[]) {
  const list = { businessId: people.owner.id, clientsMode: false, jobIds, today: getBusinessToday() };
  const { visits, profile } = await loadNotify(list);
  return { visits, clients: [], picked: null, isServerRoute: true, ownWords: '', ...profile! };
}

/** Creates a visit in five days. Its client gets a reminder two days before, by text and by e-mail. */
async function withReminder(hour: number, fields = {}) {
  const tzid = zoneAt(hour);
  await phone.query('update profiles set tzid = $1', tzid);
  setCachedTzid(tzid);
  const ada = await phone.client({ name: 'Ada Fern' }, { scheduled_date: inDays(5), ...fields });
  const reminder = { kind: 'booking', choice: 'before48', channel: 'both' } as const;
  await sendNotices({ ...(await load(ada.jobIds)), ...reminder });
  const times = async () => {
    const rows = await phone.query(
      `select send_after from sms_messages where job_id = $1 union all select send_after from email_queue where job_id = $1`,
      ada.jobIds[0],
    );
    return rows.map(({ send_after }) =>
      Temporal.Instant.from(new Date(send_after).toISOString()).toZonedDateTimeISO(tzid),
    );
  };
  const moveTo = (day: string) =>
    phone.query('update jobs set scheduled_date = $1 where id = $2', day, ada.jobIds[0]);
  /** Sends all that is due, and returns the channels by which the client was told. */
  async function heard() {
    await sendWaitingTexts(backend);
    await sendQueuedMails(backend);
    return backend.regions.AU.outbox
      .list()
      .filter(({ to }) => to === ada.email || to.endsWith(ada.phone!.slice(-8)))
      .map(({ kind }) => kind)
      .sort();
  }
  return { ...ada, times, moveTo, heard };
}

test.each([
  ['at two', 14, {}, /T15:/],
  ['in the evening', 20, {}, /T20:5/],
  ['in the evening, for ten', 20, { fixed_start_time: '10:00' }, /T08:00/],
  ['at night', 22, {}, /T08:00/],
  ['at night, for seven', 22, { fixed_start_time: '7:00' }, /T22:/],
])(
  'a visit that is put on tomorrow %s is told of later, and not if it is put back',
  async (_case, hour, fields, time) => {
    const ada = await withReminder(hour, fields);
    const before = await ada.times();
    await ada.moveTo(inDays(1));
    expect((await ada.times()).map(String)).toEqual(Array(2).fill(expect.stringMatching(time)));
    await ada.moveTo(inDays(5));
    expect(await ada.times()).toEqual(before);
  },
);

test.each([
  ['both', 'email sms'],
  ['email', 'email'],
  ['sms', 'sms'],
] as const)('the notice of a move by %s takes the place of a reminder', async (channel, kinds) => {
  const ada = await withReminder(14);
  await ada.moveTo(inDays(1));
  await sendNotices({ ...(await load(ada.jobIds)), kind: 'reschedule', choice: 'now', channel });
  await phone.query(
    `update email_queue set send_after = now() where status = 'pending' and send_after > now()`,
  );
  expect((await ada.heard()).join(' ')).toBe(kinds);
});

test('an older list tells nothing', async () => {
  const ada = await withReminder(14);
  const older = await load(ada.jobIds);
  await ada.moveTo(inDays(1));
  const notice = { kind: 'reschedule', choice: 'now', channel: 'both' } as const;
  const { outcome } = await sendNotices({ ...older, ...notice });
  expect(outcome).toMatchObject({
    textsSent: 0,
    textsRefused: new Map([['visit_moved', 1]]),
    emailsNotQueued: 1,
  });
});
