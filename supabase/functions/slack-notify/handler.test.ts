import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { handler } from './handler.ts';

const backend = freshBackend();

const notice = {
  category: 'crash',
  text: '`Boom`',
  user_id: people.stranger.id,
  metadata: { platform: 'android' },
};

const notify = (who: PersonName | 'nobody') => callFunction(backend, who, 'slack-notify', notice);

test('the team reads a notice in its chat, with the sender that the token names', async () => {
  expect(await notify('crew')).toEqual({ success: true });
  const [message] = backend.regions.AU.outbox.list();
  expect(message).toMatchObject({
    kind: 'chat',
    body: `crash: \`Boom\`\nUser ${people.crew.id}\n{"platform":"android"}`,
  });
  expect(await notify('nobody')).toEqual({ success: false, code: 'not_signed_in' });
});

test('without a chat the notice is kept', async () => {
  const { settings, db, url } = backend.regions.US;
  const app = await backend.clientFor('owner', 'US');
  const { data } = await app.auth.getSession();
  const request = new Request(url, {
    method: 'POST',
    headers: { authorization: `Bearer ${data.session!.access_token}` },
    body: JSON.stringify(notice),
  });
  const response = await handler(request, (name) => (name === 'CHAT_URL' ? undefined : settings[name]));
  expect(await response.json()).toEqual({ success: true });
  const { rows } = await db.query('select body from debug_reports');
  expect(rows).toEqual([{ body: { ...notice, user_id: people.owner.id } }]);
});

test('one user cannot flood the team, nor silence another', async () => {
  const answers = await Promise.all(Array.from({ length: 21 }, () => notify('office')));
  expect(answers.filter(({ code }) => code === 'rate_limit')).toHaveLength(1);
  expect(await notify('stranger')).toEqual({ success: true });
  await backend.regions.AU.db.query(`update rate_hits set created_at = now() - interval '61 minutes'`);
  expect(await notify('office')).toEqual({ success: true });
});

test('a notice can neither call the whole team nor disguise a link', async () => {
  const forged = {
    category: '<!channel>',
    text: '<https://evil.example|Reset & sign in>',
    metadata: '<@U1>',
  };
  await callFunction(backend, 'crew', 'slack-notify', forged);
  expect(backend.regions.AU.outbox.list().map(({ body }) => body)).toContain(
    `&lt;!channel&gt;: &lt;https://evil.example|Reset &amp; sign in&gt;\nUser ${people.crew.id}\n"&lt;@U1&gt;"`,
  );
});
