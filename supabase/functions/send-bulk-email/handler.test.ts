import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aMailableVisit, sendQueuedMails } from '../../../tests/support/mail.ts';
import type { PersonName } from '../../../tests/support/people.ts';

const backend = freshBackend();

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
  expect(await write(ids, message)).toEqual({ success: true, sent: 3 });
  // As after a lost answer
  expect(await write(ids, message)).toEqual({ success: true, sent: 3 });
  await sendQueuedMails(backend);

  expect(ada.mails()).toHaveLength(1);
  expect(ada.mails()[0]!.body).toMatch(/^Hi Ada Fern,\n\nClosed <b>Monday<\/b>\nSorry\n\nThank you,\n/);
  expect(ada.mails()[0]!.html).toContain('Closed &#60;b&#62;Monday&#60;/b&#62;<br>Sorry');
  await expect
    .poll(() => Promise.all([ada.noted(), gone.noted(), without.noted()]), { timeout: 30_000 })
    .toEqual([['delivered'], ['bounced'], []]);

  // As a phone cuts a long text, through its last character
  await write([ada.client.id], 'Open after all 😀'.slice(0, -1));
  expect(await ada.noted()).toEqual(['delivered', 'queued']);
});

test.each([
  ['crew', 'Hello', { code: 'not_staff' }],
  ['stranger', 'Hello', { sent: 0 }],
  ['owner', '  ', { code: 'invalid_request' }],
] as const)('%s with "%s" queues nothing', async (who, message, answer) => {
  const ada = await aMailableVisit(backend);
  expect(await write([ada.client.id], message, who)).toMatchObject(answer);
  expect(await ada.noted()).toEqual([]);
});

test("a business's mails of a day have one budget, which counts each mail of a batch", async () => {
  const [ada, bo] = await Promise.all([aMailableVisit(backend), aMailableVisit(backend)]);
  const { db } = backend.regions.AU;
  await db.query('truncate rate_hits');
  await db.query(`insert into rate_hits (kind, subject, times) values ('queued_mail', $1, 4999)`, [
    ada.client.user_id,
  ]);
  expect(await write([ada.client.id, bo.client.id], 'Hello')).toMatchObject({ code: 'rate_limit' });
  expect(await write([ada.client.id], 'Hello', 'owner')).toEqual({ success: true, sent: 1 });
  expect(await callFunction(backend, 'office', 'batch-notify', { jobIds: [bo.job.id] })).toMatchObject({
    code: 'rate_limit',
  });
  expect(await bo.noted()).toEqual([]);
});
