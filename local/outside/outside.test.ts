import { Window } from 'happy-dom';
import { expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { addressOf } from '../addresses.ts';

const backend = freshBackend();

function post(name: 'MAIL' | 'SMS', message: object, key = backend.regions.US.settings[`${name}_KEY`]) {
  return fetch(`${backend.regions.US.settings[`${name}_URL`]}/${name === 'MAIL' ? 'emails' : 'messages'}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${key}` },
    body: JSON.stringify(message),
  });
}

test('mails and texts reach the outbox of the region whose key was used', async () => {
  const mail = await post('MAIL', {
    from: 'us@example.com',
    to: 'kim@example.com',
    subject: 'Your invoice',
    text: 'Thanks!',
  });
  const sms = await post('SMS', { to: '+15550100', text: 'On our way' });
  const { US, AU } = backend.regions;
  expect(US.outbox.list()).toMatchObject([
    { ...((await sms.json()) as object), kind: 'sms', to: '+15550100', body: 'On our way' },
    { ...((await mail.json()) as object), kind: 'email', subject: 'Your invoice', body: 'Thanks!' },
  ]);
  expect(AU.outbox.list()).toEqual([]);
});

test.each([
  ['a wrong key', 401, () => post('SMS', { to: '+15550100', text: 'Hi' }, 'guess')],
  ["another service's key", 401, () => post('SMS', {}, backend.regions.US.settings.MAIL_KEY)],
  ['a number without its country', 400, () => post('SMS', { to: '0400 000 000', text: 'Hi' })],
  [
    'a mail without a subject',
    422,
    () => post('MAIL', { from: 'us@example.com', to: 'kim@example.com', text: 'Hi' }),
  ],
])('%s is refused', async (_case, status, send) => {
  const sent = backend.regions.US.outbox.list().length;
  expect((await send()).status).toBe(status);
  expect(backend.regions.US.outbox.list()).toHaveLength(sent);
});

test('the outbox page shows texts as they are and makes web addresses links', async () => {
  const link = 'http://au.localhost:4600/auth/v1/verify?token=a_b-c&type=recovery';
  const markup = '<img src="x" onerror="alert(1)"><script>alert(1)</script>';
  backend.regions.AU.outbox.send({
    kind: 'email',
    to: `${markup}@example.com`,
    subject: markup,
    html: markup,
    body: `Reset your password (${link}). Not a link: javascript:alert(1) ${markup}`,
  });

  const response = await fetch(`${addressOf('outside')}/outbox`);
  const page = new new Window().DOMParser().parseFromString(await response.text(), 'text/html');
  expect([...page.querySelectorAll('a')].map((a) => a.href)).toEqual([link]);
  expect(page.querySelectorAll('img, script')).toHaveLength(0);
  expect(page.body.textContent?.split(markup)).toHaveLength(4);
});
