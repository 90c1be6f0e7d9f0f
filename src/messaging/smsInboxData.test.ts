import 'fake-indexeddb/auto';
import { beforeAll, expect, test } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { replyToText } from '../../local/outside/sms.ts';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { aTextableClient, sendWaitingTexts, withTextSender } from '../../tests/support/sms.ts';
import { countSmsNeedsYou, fetchUnreadSmsReplies, markSmsRead } from './smsInboxData';

const backend = freshBackend();
withTextSender(backend);
beforeAll(async () => {
  await signInApp(backend, 'office');
  setCachedCountry('AU');
});

const count = () => countSmsNeedsYou(people.owner.id);

test('replies and failures count until they are seen, and a reply that came later stays unread', async () => {
  const [bea, cal] = [
    await aTextableClient(backend),
    await aTextableClient(backend, { phone: '0412 559 999' }),
  ];
  await bea.send();
  for (const words of ['Gate is open', 'HELP', 'Please stay away'])
    await replyToText(backend.regions.AU, bea.texts()[0]!, words);
  expect(await count()).toEqual({ replies: 2, failed: 0, clientId: null });
  await cal.send();
  await expect.poll(count).toEqual({ replies: 2, failed: 1, clientId: cal.client.id });

  const [, first] = (await fetchUnreadSmsReplies(people.owner.id))!;
  await markSmsRead(bea.client.id, first!.at);
  await markSmsRead(cal.client.id);
  expect(await fetchUnreadSmsReplies(people.owner.id)).toMatchObject([
    { clientName: 'Bea Lowe', body: 'Please stay away' },
  ]);
  expect(await count()).toEqual({ replies: 1, failed: 0, clientId: null });
  const crew = await backend.clientFor('crew');
  expect((await crew.from('sms_messages').select()).data).toEqual([]);
});

test('a text counts while it waits for credits, until it is cancelled', async () => {
  const bea = await aTextableClient(backend);
  await bea.send({ send_after: new Date(Date.now() + 3_600_000).toISOString() });
  expect(await count()).toMatchObject({ failed: 0 });
  await backend.regions.AU.db.query(
    'insert into sms_credits select user_id, month, allowance, allowance from private.sms_credits_of($1)',
    [people.owner.id],
  );
  await sendWaitingTexts(backend);
  expect(await count()).toEqual({ replies: 0, failed: 1, clientId: bea.client.id });
  await bea.send({ action: 'cancel', message_id: (await bea.rows())[0]!.id });
  expect(await count()).toMatchObject({ failed: 0 });
});

test('a read that fails is not taken for none', async () => {
  backend.faults.next({ method: 'GET', path: '/rest/v1/sms_messages' }, { status: 500 }, { times: Infinity });
  expect([await count(), await fetchUnreadSmsReplies(people.owner.id)]).toEqual([null, null]);
});
