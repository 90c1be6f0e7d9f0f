/*
 * Sends one message to many clients and follows it through the queue to the outbox and the
 * delivery reports. `write` queues a letter in the business's own words, while `isAboutVisits`
 * marks a message about visits, which goes first and counts against another budget. Nothing leaves
 * the queue until `sendQueuedMails` runs, so tests can change clients, times and limits in
 * between. Several tests set the counters in `rate_hits` or fill `email_queue` directly to get
 * close to a limit without sending thousands of mails.
 */
import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aMailableVisit, sendQueuedMails } from '../../../tests/support/mail.ts';
import type { PersonName } from '../../../tests/support/people.ts';
import { aClient } from '../../../tests/support/records.ts';
import { zoneAt } from '../../../tests/support/sms.ts';

const backend = freshBackend();

/**
 * Leaves out `isAboutVisits`, so these are letters. They come from the office unless a test names
 * somebody else.
 */
const write = (clientIds: string[], message: string, who: PersonName = 'office') =>
  callFunction(backend, who, 'send-bulk-email', { clientIds, message });

test('each address gets the words once, as plain text', async () => {
  const [ada, gone, without] = await Promise.all([
    aMailableVisit(backend),
    aMailableVisit(backend, {}, { email: 'bounced@clients.example' }),
    aMailableVisit(backend, {}, { email: null }),
  ]);
  // The same letting agent, entered once for each house
  const again = await aMailableVisit(backend, {}, { email: ada.client.email!.toUpperCase() });
  const ids = [ada, gone, without, again].map(({ client }) => client.id);
  const message = 'Closed <b>Monday</b>\nSorry';
  // `sent` counts clients rather than mails: Ada, the bounced one and the second entry with Ada's
  // address make 3. The client without an address is named in `leftOut`.
  const answer = { sent: 3, leftOut: [without.client.id], waiting: 0, goesOnAt: null };
  expect(await write(ids, message)).toMatchObject({ ...answer, repeated: [] });
  // As after a lost answer
  const { repeated, ...second } = await write(ids, message);
  expect(second).toMatchObject(answer);
  // Compared as sets, so the order of the ids doesn't matter. The repeat names all three clients,
  // though their mails haven't left the queue yet.
  expect(new Set(repeated)).toEqual(new Set([ada, gone, again].map(({ client }) => client.id)));
  await sendQueuedMails(backend);

  // One mail, although the address was entered twice, once in capitals, and the message was sent
  // twice.
  expect(ada.mails()).toHaveLength(1);
  expect(ada.mails()[0]!.body).toMatch(/^Hi Ada,\n\nClosed <b>Monday<\/b>\nSorry\n\nThank you,\n/);
  // The tags were typed as text, so the HTML part must show them as characters. Only the line
  // break becomes a tag.
  expect(ada.mails()[0]!.html).toContain('Closed &#60;b&#62;Monday&#60;/b&#62;<br>Sorry');
  // Reports about delivery come in some time after the sending, so this waits for them. The client
  // without an address never gets an entry.
  await expect
    .poll(() => Promise.all([ada.noted(), gone.noted(), without.noted()]), { timeout: 30_000 })
    .toEqual([['delivered'], ['bounced'], []]);

  // Cut through its last character, as a phone cuts a long text
  await write([ada.client.id], 'Open after all 😀'.slice(0, -1));
  const app = await backend.clientFor('office');
  const { data: listed } = await app.from('client_messages').select().order('created_at').throwOnError();
  const listedOf = ({ client }: typeof ada) =>
    listed.filter(({ client_id }) => client_id === client.id).map(({ delivery_status }) => delivery_status);
  // The emoji takes two UTF-16 units, of which the slice left one. That half doesn't keep the text
  // from being stored, and it is pending because the queue hasn't run since. The second entry of
  // Ada's address has its own line in the history, though it shared her mail.
  expect([ada, again, gone].map(listedOf)).toEqual([['delivered', 'pending'], ['delivered'], ['bounced']]);
});

test('nobody is asked to answer a business whose owner hides their address', async () => {
  await setBusiness(backend, { email: null });
  const ada = await aMailableVisit(backend);
  await write([ada.client.id], 'Closed Monday');
  await sendQueuedMails(backend);
  expect(ada.mails()[0]!.body).toContain('Thank you,');
  // Without an address to answer to, the letter keeps its closing words but mustn't invite a
  // reply.
  expect(ada.mails()[0]!.body).not.toContain('reply');
});

// A stranger may write to clients, but Ada isn't theirs, so the call succeeds with nobody to send
// to. A message of blanks counts as empty.
test.each([
  ['crew', 'Hello', { code: 'not_staff' }],
  ['stranger', 'Hello', { sent: 0 }],
  ['owner', '  ', { code: 'invalid_request' }],
] as const)('%s with "%s" queues nothing', async (who, message, answer) => {
  const ada = await aMailableVisit(backend);
  // Ada already has a link that stops these mails, like everybody who has got such a mail.
  await write([ada.client.id], 'Spring');
  expect(await write([ada.client.id], message, who)).toMatchObject(answer);
  // The one entry is 'Spring', so the refused message has added none.
  expect(await ada.noted()).toEqual(['pending']);
});

test.each([
  ['US', /\n\nField & Daughters, 12 Elm St, Austin$/],
  ['AU', /\/unsubscribe\?t=[\w-]+$/],
])('only American letters end with the address: %s', async (country, end) => {
  // The address starts with a blank, which the American pattern doesn't allow for: it has to be
  // trimmed. Both patterns are tied to the end of the letter, where others have the link to
  // unsubscribe.
  await setBusiness(backend, { country, home_address: ' 12 Elm St, Austin' });
  const ada = await aMailableVisit(backend);
  await write([ada.client.id], 'Hello');
  await sendQueuedMails(backend);
  expect(ada.mails()[0]!.body).toMatch(end);
});

test('whoever has had the words gets them again the next morning, or at once if they never arrived', async () => {
  const [ada, gone] = await Promise.all([
    aMailableVisit(backend),
    aMailableVisit(backend, {}, { email: 'bounced+gone@clients.example' }),
  ]);
  const ids = [ada.client.id, gone.client.id];
  await write(ids, 'Rain today');
  await sendQueuedMails(backend);
  // The bounce has to be known before the words are repeated, as only then does the client count
  // as not reached.
  await expect.poll(gone.noted, { timeout: 30_000 }).toEqual(['bounced']);
  expect(await write(ids, 'Rain today')).toMatchObject({ repeated: [ada.client.id] });
  await sendQueuedMails(backend);
  // Ada has had the words and is skipped, while the bounced address is tried a second time.
  expect([ada.mails().length, gone.mails().length]).toEqual([1, 2]);

  // Moves the sending back by 13 hours instead of waiting for the next morning.
  await backend.regions.AU.db.query(`update email_queue set sent_at = sent_at - interval '13 hours'`);
  expect(await write([ada.client.id], 'Rain today')).toMatchObject({ repeated: [] });
  await sendQueuedMails(backend);
  expect(ada.mails()).toHaveLength(2);
});

test('a change of day goes before the letters that wait already', async () => {
  const [ada, bo, cy] = await Promise.all([1, 2, 3].map(() => aMailableVisit(backend)));
  await setBusiness(backend, { tzid: zoneAt(12) });
  await write([ada!.client.id, bo!.client.id], 'We have moved');
  const changeOfDay = { clientIds: [cy!.client.id], message: 'Rained off', isAboutVisits: true };
  await callFunction(backend, 'office', 'send-bulk-email', changeOfDay);
  await sendQueuedMails(backend);
  // The newest mail comes first in this list, so the highest index belongs to the mail that was
  // sent first. Cy's was queued last and must have that index.
  const newestFirst = backend.regions.AU.outbox.list();
  const places = [ada!, bo!, cy!].map(({ mails }) => newestFirst.indexOf(mails()[0]!));
  // A mail that was never sent would have the index -1, and could go unnoticed in the comparison
  // below.
  expect(places).not.toContain(-1);
  expect(places[2]).toBe(Math.max(...places));
});

test('mails in own words beyond 5,000 a day wait for the next, and hold up no notices of visits', async () => {
  const { db } = backend.regions.AU;
  const visits = await Promise.all([1, 2, 3].map(() => aMailableVisit(backend)));
  const [ada, bo, cy] = visits as [(typeof visits)[0], (typeof visits)[0], (typeof visits)[0]];
  // Empties the queue so that the letters inserted next are the only ones that count. Businesses
  // that are onboarded may send 5,000 letters a day, as `mostADay` confirms below.
  await db.query('truncate email_queue; update profiles set stripe_onboarded = true');
  // The first at 23 hours ago, and then one each second
  await db.query(
    `insert into email_queue (merchant_id, client_id, kind, subject, body, status, recipient, created_at, sent_at)
     select $1, $2, 'letter', '', 'Spring', 'delivered', place || '@clients.example', at, at
     from generate_series(1, 4999) place, lateral (select now() - interval '23 hours' + place * interval '1 second' as at) x`,
    [ada.client.user_id, ada.client.id],
  );
  const ids = visits.map(({ client }) => client.id);
  const { goesOnAt, ...answer } = await write(ids, 'Summer');
  // With 4,999 letters in the last day, one more fits and two wait. `sent` includes those that
  // wait.
  expect(answer).toMatchObject({ sent: 3, waiting: 2, mostADay: 5000 });
  // The oldest letter is 23 hours old and leaves the day's count in about an hour, which makes
  // room for the next. The check allows three minutes either way.
  expect((Date.parse(goesOnAt) - Date.now()) / 3600_000).toBeCloseTo(1, 1);
  expect(await callFunction(backend, 'office', 'batch-notify', { jobIds: [bo.job.id] })).toMatchObject({
    queued: 1,
  });

  await db.query(`update profiles set tzid = $1`, [zoneAt(12)]);
  await sendQueuedMails(backend);
  // The first word tells the mails apart: letters begin with 'Update', notices of visits with
  // 'Your'.
  const subjects = () => visits.map(({ mails }) => mails().map(({ subject }) => subject!.split(' ')[0]));
  expect(new Set(subjects().flat())).toEqual(new Set(['Update', 'Your']));
  expect(subjects().flat()).toHaveLength(2);
  // Makes the waiting letters due now, since they were held back for about an hour.
  await db.query(`update email_queue set send_after = send_after - interval '2 hours'`);
  const archive = (isArchived: boolean) =>
    db.query('update clients set archived = $1 where id = any ($2)', [isArchived, ids]);
  // Letters to archived clients stay in the queue rather than being dropped, so they still go once
  // the clients are back.
  await archive(true);
  await sendQueuedMails(backend);
  expect(subjects().flat()).toHaveLength(2);
  await archive(false);
  await sendQueuedMails(backend);
  expect(subjects().map((all) => all.filter((word) => word === 'Update').length)).toEqual([1, 1, 1]);

  await db.query(`update email_queue set send_after = now() + interval '11 days' where client_id = $1`, [
    cy.client.id,
  ]);
  // When letters already wait as far as 11 days ahead, further ones are refused instead of joining
  // the queue.
  expect(await write(ids, 'Autumn')).toMatchObject({ code: 'rate_limit' });
});

test('half of what a new business may mail a day is for its letters, and it hears how many mails wait', async () => {
  const { db } = backend.regions.AU;
  const clients = Array.from({ length: 250 }, (_, place) => aClient({ email: `${place}@clients.example` }));
  await backend.insert('clients', clients);
  await db.query('truncate email_queue, rate_hits; update profiles set stripe_onboarded = false');
  const clientIds = clients.map(({ id }) => id);
  const tell = (message: string) =>
    callFunction(backend, 'office', 'send-bulk-email', { clientIds, message, isAboutVisits: true });
  // Of 250 notices 200 fit into the first day, so 50 wait. Letters get half of that, 100 a day.
  expect(await tell('Rained off')).toMatchObject({ sent: 250, waiting: 50, goesOnAt: null });
  // These mails wait behind the notices.
  expect(await write(clientIds, 'We have moved')).toMatchObject({ sent: 250, waiting: 250, mostADay: 100 });
  // The first notices have taken up the whole day, so all of these wait.
  expect(await tell('Rained off again')).toMatchObject({ sent: 250, waiting: 250 });
  const { rows } = await db.query(
    `select count(*)::int, round(extract(epoch from send_after - created_at) / 86400)::int as days
     from email_queue where body = 'We have moved' group by days order by days nulls first`,
  );
  // The 250 letters are spread over three days as 100, 100 and 50. Those of the first day have no
  // `send_after`, hence the null.
  expect(rows).toEqual([
    { count: 100, days: null },
    { count: 100, days: 1 },
    { count: 50, days: 2 },
  ]);
  await db.query('truncate email_queue');
  // Leaves room for one more of the 200 mails, so two of the three letters below wait.
  const sentToday = `insert into rate_hits (kind, subject, times) values ('newcomer_mail', private.mailbox_of($1), 199)`;
  await db.query(sentToday, [clients[0]!.user_id]);
  expect(await write(clientIds.slice(0, 3), 'Hello')).toMatchObject({ sent: 3, waiting: 2, goesOnAt: null });
  await db.query('truncate email_queue');
});

test('invoices and notices of visits have one budget a day, which counts each mail of a batch', async () => {
  const [ada, bo] = await Promise.all([aMailableVisit(backend), aMailableVisit(backend)]);
  const { db } = backend.regions.AU;
  await db.query('truncate rate_hits, email_queue');
  await db.query(`insert into rate_hits (kind, subject, times) values ('queued_mail', $1, 4999)`, [
    ada.client.user_id,
  ]);
  const notify = (...visits: (typeof ada)[]) =>
    callFunction(backend, 'office', 'batch-notify', { jobIds: visits.map(({ job }) => job.id) });
  // One mail is left in the budget and the batch needs two, so it is refused as a whole. The
  // refusal uses nothing up, or the single notice further down would fail as well.
  expect(await notify(ada, bo)).toMatchObject({ code: 'rate_limit' });
  const clientIds = [ada.client.id, bo.client.id];
  const changeOfDay = { clientIds, message: 'Rained off', isAboutVisits: true };
  expect(await callFunction(backend, 'office', 'send-bulk-email', changeOfDay)).toMatchObject({
    code: 'rate_limit',
  });
  expect(await notify(ada)).toMatchObject({ queued: 1 });
  // The shared budget is now full, but letters don't draw on it.
  expect(await write([bo.client.id], 'Hello')).toMatchObject({ sent: 1 });
});
