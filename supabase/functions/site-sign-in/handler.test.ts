import { runServerJob } from '../../../tests/support/billing.ts';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Fault } from '../../../local/faults.ts';
import type { Region } from '../../../local/region.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { MAIL_SERVICE } from '../../../tests/support/mail.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient } from '../../../tests/support/records.ts';
import { markAddressTold } from '../../../tests/support/site.ts';
import type { SignInRequest } from './wire.ts';

const backend = freshBackend();

async function call(name: string, body: object, headers: Record<string, string> = {}, region: Region = 'AU') {
  const url = `${backend.regions[region].url}/functions/v1/${name}`;
  return (await fetch(url, { method: 'POST', headers, body: JSON.stringify(body) })).json();
}
const signIn = (request: SignInRequest, headers?: Record<string, string>, region?: Region) =>
  call('site-sign-in', request, headers, region);

const ask = (email: string, page: 'portal' | 'accountant' = 'portal', headers?: Record<string, string>) =>
  signIn({ action: 'ask', email, page, language: 'en' }, headers);

const sendMails = () => runServerJob(backend, 'send-site-mails');

async function mailsTo(email: string) {
  await sendMails();
  return backend.regions.AU.outbox.list().filter(({ to }) => to === email);
}
const keyIn = (body: string | undefined) => /\?key=([\w-]+)/.exec(body ?? '')?.[1] ?? '';

test.each([
  ['a client, whatever the capitals', { email: ' Ada@Home.example ' }, 'ADA@home.example'],
  [
    'who pays the bills',
    { email: 'work@home.example', invoice_email: 'Bills@home.example' },
    'bills@home.example',
  ],
  ['their partner', { email: 'bo@home.example', cc_email: 'cy@home.example' }, 'cy@home.example'],
])('%s gets a link, which opens one session, for a minute', async (_case, client, typed) => {
  await backend.insert('clients', [aClient(client)]);
  expect(await ask(typed)).toEqual({ success: true });
  const [mail, ...others] = await mailsTo(typed.toLowerCase());
  expect(others).toEqual([]);
  const key = keyIn(mail?.body);
  const opened = await signIn({ action: 'open', key });
  expect(opened).toMatchObject({ success: true, session: expect.any(String) });
  // As when the first answer was lost.
  expect(await signIn({ action: 'open', key })).toMatchObject({ success: true, session: opened.session });
  await signIn({ action: 'end' }, { 'x-site-session': opened.session });
  expect(await signIn({ action: 'open', key })).toEqual({ success: false, code: 'link_closed' });
  // No secret is stored.
  const { rows } = await backend.regions.AU.db.query(
    'select json_agg(site_keys)::text as all from site_keys',
  );
  expect(rows[0].all).not.toContain(key);
  expect(rows[0].all).not.toContain(opened.session);
});

test('nobody else gets one, and the answer tells no difference', async () => {
  await backend.insert('clients', [aClient({ email: 'gone@home.example', archived: true })]);
  await backend.regions.AU.db.query(
    `insert into accountant_links (user_id, accountant_email, revoked_at) values ($1, 'gone@home.example', now())`,
    [people.owner.id],
  );
  for (const page of ['portal', 'accountant'] as const)
    expect(await ask('gone@home.example', page)).toEqual({ success: true });
  expect(await mailsTo('gone@home.example')).toEqual([]);
});

test('the key of a link is no session, and a session is no link', async () => {
  await backend.insert('clients', [aClient({ email: 'mixed@home.example' })]);
  await ask('mixed@home.example');
  const key = keyIn((await mailsTo('mixed@home.example'))[0]?.body);
  const read = (session: string) =>
    call('client-portal', { action: 'read', language: 'en' }, { 'x-site-session': session });
  expect(await read(key)).toMatchObject({ code: 'not_signed_in' });
  const { session } = await signIn({ action: 'open', key });
  expect(await read(session)).toMatchObject({ success: true });
  expect(await signIn({ action: 'open', key: session })).toMatchObject({ code: 'link_closed' });
});

test('a link that has served opens nothing a minute later', async () => {
  await backend.insert('clients', [aClient({ email: 'slow@home.example' })]);
  await ask('slow@home.example');
  const key = keyIn((await mailsTo('slow@home.example'))[0]?.body);
  await signIn({ action: 'open', key });
  await backend.regions.AU.db.query(`update site_keys set expires_at = expires_at - interval '61 seconds'
    where email = 'slow@home.example' and kind = 'link'`);
  expect(await signIn({ action: 'open', key })).toMatchObject({ code: 'link_closed' });
});

test('an old link opens nothing', async () => {
  await backend.insert('clients', [aClient({ email: 'late@home.example' })]);
  await ask('late@home.example');
  const [mail] = await mailsTo('late@home.example');
  await backend.regions.AU.db.query(
    `update site_keys set expires_at = now() where email = 'late@home.example'`,
  );
  expect(await signIn({ action: 'open', key: keyIn(mail?.body) })).toMatchObject({ code: 'link_closed' });
});

test('one address gets no more than a few links', async () => {
  await backend.insert('clients', [aClient({ email: 'busy@home.example' })]);
  const answers = [];
  for (let count = 0; count < 6; count++) answers.push((await ask('busy@home.example')).success);
  expect(answers).toEqual([true, true, true, true, true, false]);
});

test('whoever asks for links to an address all day is refused, and its owner is not', async () => {
  const { db } = backend.regions.AU;
  const answers = [];
  for (let count = 0; count < 16; count++) {
    answers.push((await ask('calm@home.example')).success);
    await db.query(`update rate_hits set created_at = created_at - interval '31 minutes'
      where kind <> 'site_link_day'`);
  }
  expect(answers).toEqual([...Array<boolean>(15).fill(true), false]);
  const elsewhere = { 'cf-connecting-ip': '203.0.113.9' };
  expect(await ask('calm@home.example', 'portal', elsewhere)).toEqual({ success: true });
});

test('links that lead nowhere any more hold up no other', async () => {
  await backend.regions.AU.db.query(
    `insert into site_keys (email, kind, page, language, expires_at)
      select format('former%s@home.example', n), 'link', 'portal', 'en', now() + interval '10 minutes'
      from generate_series(1, 400) n`,
  );
  await backend.insert('clients', [aClient({ email: 'next@home.example' })]);
  await ask('next@home.example');
  await sendMails();
  expect(await mailsTo('next@home.example')).toHaveLength(1);
});

test('links beyond the limit of a new business wait for an hour, and hold up nobody else', async () => {
  const { db, outbox } = backend.regions.AU;
  const user_id = people.stranger.id;
  const [first, next, shared, accountant] = ['first', 'next', 'shared', 'books'].map(
    (n) => `${n}@new.example`,
  );
  // `shared` is also another business's client.
  const clients = [first, next, shared].map((email) => aClient({ email: email!, user_id }));
  await backend.insert('clients', [...clients, aClient({ email: shared! })]);
  const invite = 'insert into accountant_links (user_id, accountant_email, mailed_at) values ($1, $2, now())';
  await db.query(invite, [user_id, accountant]);
  const mailed = async () => {
    await sendMails();
    return outbox
      .list()
      .flatMap(({ to }) => (to?.endsWith('@new.example') ? to : []))
      .toSorted();
  };
  await db.query('truncate rate_hits');
  await ask(first!);
  expect(await mailed()).toEqual([first]);
  await db.query(`update rate_hits set times = 200 where kind = 'site_links'`);
  for (const email of [next!, shared!]) await ask(email);
  await ask(accountant!, 'accountant');
  expect(await mailed()).toEqual([accountant, first, shared]);
  await db.query(`update rate_hits set created_at = created_at - interval '1 hour'`);
  await db.query(`update site_keys set expires_at = expires_at - interval '1 hour'`);
  expect(await mailed()).toEqual([accountant, first, next, shared]);
  const [mail] = await mailsTo(next!);
  expect(await signIn({ action: 'open', key: keyIn(mail?.body) })).toMatchObject({ success: true });
});

test('a business that is not new has room for all of its clients', async () => {
  const { db } = backend.regions.AU;
  const user_id = people.stranger.id;
  const emails = ['ann@old.example', 'ben@old.example'];
  await backend.insert(
    'clients',
    emails.map((email) => aClient({ email, user_id })),
  );
  await db.query('truncate rate_hits');
  await db.query('update profiles set stripe_onboarded = true where id = $1', [user_id]);
  for (const email of emails) {
    await ask(email);
    expect(await mailsTo(email)).toHaveLength(1);
    await db.query(`update rate_hits set times = 3000 where kind = 'site_links'`);
  }
  await db.query('update profiles set stripe_onboarded = false where id = $1', [user_id]);
});

test('links that fail go behind the others', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => errors.mockRestore());
  const { db } = backend.regions.AU;
  // More links than one run takes
  await db.query(
    `with made as (insert into clients (user_id, name, email)
       select $1, 'x', format('x%s@broken.example', n) from generate_series(1, 210) n returning email)
     insert into site_keys (email, kind, page, language, expires_at)
       select email, 'link', 'portal', 'en', now() + interval '2 days' from made`,
    [people.owner.id],
  );
  const read = { path: /businesses_at/, body: '@broken.example' };
  const fault = backend.faults.next(read, { status: 500 }, { times: Infinity });
  await backend.insert('clients', [aClient({ email: 'flo@home.example' })]);
  await ask('flo@home.example');
  for (let run = 0; run < 2; run++) await sendMails();
  expect(await mailsTo('flo@home.example')).toHaveLength(1);
  fault.release();
  await db.query('delete from site_keys');
});

test.each<[string, Fault]>([
  ['refuses our key', { status: 401, body: { statusCode: 401 } }],
  ['is down', { status: 500, body: {} }],
  ["takes mails and doesn't say so", 'lost-answer'],
])('each link is mailed and counted once, also while the mail service %s', async (name, fault) => {
  const { db, outbox } = backend.regions.AU;
  const host = `${name.split(' ')[0]}.example`;
  const emails = [`one@${host}`, `two@${host}`];
  await backend.insert(
    'clients',
    emails.map((email) => aClient({ email })),
  );
  await db.query('truncate rate_hits; delete from accountant_links');
  for (const email of emails) await ask(email);
  await db.query(`insert into accountant_links (user_id, accountant_email) values ($1, $2)`, [
    people.stranger.id,
    `books@${host}`,
  ]);
  const outage = backend.faults.next(MAIL_SERVICE, fault, { times: Infinity });
  await sendMails();
  outage.release();
  await Promise.all(Array.from({ length: 5 }, sendMails));
  const mails = outbox.list().filter(({ to }) => to?.endsWith(host));
  expect(mails.map(({ to }) => to).toSorted()).toEqual([`books@${host}`, ...emails]);
  const key = keyIn(mails.find(({ to }) => to === emails[0])!.body);
  expect(await signIn({ action: 'open', key })).toMatchObject({ success: true });
  const { rows } = await db.query(
    `select sum(times)::int as counted from rate_hits where kind = 'site_links'`,
  );
  expect(rows).toEqual([{ counted: 2 }]);
});

test('wherever a run is ended by the host, the next one mails what it left, once', async () => {
  const { db } = backend.regions.AU;
  await db.query('truncate rate_hits; delete from accountant_links');
  const mails: number[] = [];
  for (const nth of [5, 6, 7]) {
    const email = `books${nth}@ended.example`;
    await db.query('truncate rate_hits');
    await db.query('insert into accountant_links (user_id, accountant_email) values ($1, $2)', [
      people.stranger.id,
      email,
    ]);
    const end = backend.faults.next({ at: 'AU', path: /^\/rest/ }, 'cut', { nth, times: Infinity });
    await sendMails();
    end.release();
    await db.query('truncate function_runs');
    mails.push((await mailsTo(email)).length);
  }
  expect(mails).toEqual(mails.map(() => 1));
});

test('a session holds in all regions until it is ended in each', async () => {
  await backend.insert('clients', [aClient({ email: 'both@home.example' })]);
  await ask('both@home.example');
  const [mail] = await mailsTo('both@home.example');
  const { session, pass } = await signIn({ action: 'open', key: keyIn(mail?.body) });
  const known = async (region: Region) =>
    (await backend.regions[region].db.query(`select email from site_keys where kind = 'session'`)).rows;

  expect(await signIn({ action: 'join', pass: `${pass}x` }, {}, 'US')).toMatchObject({ success: false });
  expect(await known('US')).toEqual([]);
  for (let tries = 0; tries < 2; tries++)
    expect(await signIn({ action: 'join', pass }, {}, 'US')).toEqual({ success: true });
  expect(await known('US')).toEqual([{ email: 'both@home.example' }]);
  await signIn({ action: 'end' }, { 'x-site-session': session }, 'US');
  expect(await known('US')).toEqual([]);
});

test('an accountant is told of the invitation once, and one business invites only so many a day', async () => {
  const invite = (count: number) =>
    backend.regions.AU.db.query(
      `insert into accountant_links (user_id, accountant_email)
       select $1, format('books%s@many.example', n) from generate_series(1, $2::int) n`,
      [people.owner.id, count],
    );
  await invite(12);
  await sendMails();
  await sendMails();
  // Inviting them again sends no more mails.
  await backend.regions.AU.db.query('delete from accountant_links');
  await invite(2);
  await sendMails();
  const told = backend.regions.AU.outbox.list().filter(({ to }) => to?.endsWith('@many.example'));
  expect(told).toHaveLength(10);
  expect(new Set(told.map(({ to }) => to)).size).toBe(10);
});

const SCAM = 'Your account is locked. Unlock it at https://evil.example/login or lose all your money today';

test('our mails carry no words of a business that has never written to their reader, and no link of any', async () => {
  const { db, outbox } = backend.regions.AU;
  await db.query('truncate rate_hits; delete from accountant_links');
  await db.query('update profiles set business_name = $1 where id = $2', [SCAM, people.stranger.id]);
  const email = 'victim@home.example';
  await backend.insert('clients', [aClient({ email, user_id: people.stranger.id })]);
  const nextMail = async () => {
    await db.query('truncate rate_hits');
    await ask(email);
    return (await mailsTo(email))[0]!.body;
  };
  expect(await nextMail()).toContain('Here are your invoices, quotes and visits.');

  await markAddressTold(backend, email);
  const named = await nextMail();
  expect(named).toContain('visits from Your account is locked. Unlock it at https');
  const invite =
    'insert into accountant_links (user_id, accountant_email, accountant_name) values ($1, $2, $3)';
  await db.query(invite, [people.stranger.id, 'books@victim.example', SCAM]);
  const [invitation] = await mailsTo('books@victim.example');
  for (const text of [named, invitation!.subject, invitation!.body]) expect(text).not.toMatch(/evil\.|lose/);
  const { rows } = await db.query(`select sum(times)::int from rate_hits where kind = 'newcomer_mail'`);
  expect([rows, outbox.list().length > 2]).toEqual([[{ sum: 1 }], true]);
});
