import { Window } from 'happy-dom';
import { expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { addressOf } from '../addresses.ts';

const backend = freshBackend();

function mail(message: object) {
  const { MAIL_URL, MAIL_KEY } = backend.regions.US.settings;
  const headers = { authorization: `Bearer ${MAIL_KEY}` };
  return fetch(`${MAIL_URL}/emails`, { method: 'POST', headers, body: JSON.stringify(message) });
}

function text(To: string, key = backend.regions.US.settings.SMS_KEY) {
  const { SMS_URL, SMS_ACCOUNT, SMS_NUMBER_US } = backend.regions.US.settings;
  return fetch(`${SMS_URL}/2010-04-01/Accounts/${SMS_ACCOUNT}/Messages.json`, {
    method: 'POST',
    headers: { authorization: `Basic ${btoa(`${SMS_ACCOUNT}:${key}`)}` },
    body: new URLSearchParams({
      From: SMS_NUMBER_US!,
      To,
      Body: 'On our way',
      ValidityPeriod: '3600',
      StatusCallback: addressOf('outside'),
    }),
  });
}

test('mails and texts reach the outbox of the region whose key was used', async () => {
  const sent = await mail({
    from: 'us@example.com',
    to: 'kim@example.com',
    subject: 'Your invoice',
    text: 'Thanks!',
  });
  await text('+15550100');
  const { US, AU } = backend.regions;
  expect(US.outbox.list()).toMatchObject([
    { kind: 'sms', to: '+15550100', body: 'On our way' },
    { ...((await sent.json()) as object), kind: 'email', subject: 'Your invoice', body: 'Thanks!' },
  ]);
  expect(AU.outbox.list()).toEqual([]);
});

test.each([
  ['a wrong key', 401, () => text('+15550100', 'guess')],
  ["another service's key", 401, () => text('+15550100', backend.regions.US.settings.MAIL_KEY)],
  ['a number without its country', 400, () => text('0400 000 000')],
  [
    'a mail without a subject',
    422,
    () => mail({ from: 'us@example.com', to: 'kim@example.com', text: 'Hi' }),
  ],
])('%s is refused', async (_case, status, send) => {
  const sent = backend.regions.US.outbox.list().length;
  expect((await send()).status).toBe(status);
  expect(backend.regions.US.outbox.list()).toHaveLength(sent);
});

test('the outbox page shows texts as they are and makes web addresses links', async () => {
  const link = 'http://localhost:4601/auth/v1/verify?token=a_b-c&type=recovery';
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
