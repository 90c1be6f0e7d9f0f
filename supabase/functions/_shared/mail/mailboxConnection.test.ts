import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { callFunction } from '../../../../tests/support/functions.ts';
import { connectMailbox, consent } from '../../../../tests/support/mailboxes.ts';
import { people, type PersonName } from '../../../../tests/support/people.ts';

const backend = freshBackend();
const region = () => backend.regions.AU;

beforeEach(async () => {
  backend.faults.reset();
  await region().db.query('delete from mailbox_senders');
});
afterEach(() => vi.useRealTimers());

describe.each(['gmail', 'microsoft'] as const)('%s', (kind) => {
  const call = (action: string, who: PersonName | 'nobody' = 'owner', body = {}) =>
    callFunction(backend, who, `${kind}-sender/${action}`, body);
  const result = async (who?: PersonName) =>
    (await consent((await call('init', who)).url)).searchParams.get('result');
  const connected = async () => (await region().db.query('select * from mailbox_senders')).rows;

  test('an owner connects a mailbox, staff see it, and disconnecting leaves nothing', async () => {
    const { url } = await call('init');
    const back = await consent(url);
    expect(back.href).toMatch(`tavrel://${kind}-return?`);
    expect(back.searchParams.get('reason')).toBe('confirm');
    expect(await connected()).toEqual([]);
    expect(await call('complete', 'owner', { result: back.searchParams.get('result') })).toEqual({
      success: true,
      email: 'olive@own.example',
    });

    const status = { email: 'olive@own.example', status: 'active', lastUsedAt: null };
    expect(await call('status', 'office')).toEqual({
      success: true,
      available: true,
      connected: true,
      ...status,
    });
    expect(await call('status', 'stranger')).toMatchObject({ connected: false, email: null });
    expect(await call('status', 'crew')).toEqual({ success: false, code: 'not_staff' });

    expect(await call('disconnect')).toEqual({ success: true });
    expect(await connected()).toEqual([]);
    const revoked = backend.faults.requests({ path: /revoke$/ }).map((request) => request.status);
    expect(revoked).toEqual(kind === 'gmail' ? [200] : []); // Microsoft has no such call
    expect(await call('disconnect')).toEqual({ success: true });
  });

  test('who also works for another business sees the mailbox of their own', async () => {
    const job = { business_id: people.stranger.id, user_id: people.owner.id, role: 'office' } as const;
    await backend.insert('business_members', [{ ...job, display_name: 'Olive' }]);
    await connectMailbox(backend, kind, { who: 'stranger' });
    expect(await call('status')).toMatchObject({ connected: false, email: null });
    await region().db.query('delete from business_members where display_name = $1', ['Olive']);
  });

  test.each([
    ['deny', 'denied'],
    ['admin', 'admin_consent'],
  ])('%s on the page: "%s"', async (choice, reason) => {
    const back = await consent((await call('init')).url, choice);
    expect(back.href).toBe(`tavrel://${kind}-return?reason=${reason}`);
  });

  test('without the permission to send nothing is connected', async () => {
    expect(await connectMailbox(backend, kind, { choice: 'partly' })).toEqual({
      success: false,
      code: 'scope_missing',
    });
    expect(await connected()).toEqual([]);
  });

  test('a result works once, for ten minutes, and only for who began', async () => {
    const [first, second] = [await result(), await result()];
    expect(await call('complete', 'office', { result: first })).toMatchObject({ code: 'not_owner' });
    expect(await call('complete', 'stranger', { result: first })).toMatchObject({ code: 'expired' });
    expect(await connected()).toEqual([]);
    const twice = await Promise.all([1, 2].map(() => call('complete', 'owner', { result: first })));
    expect(twice).toEqual(
      expect.arrayContaining([
        { success: true, email: 'olive@own.example' },
        { success: false, code: 'expired' },
      ]),
    );

    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 601_000 });
    expect(await call('complete', 'owner', { result: second })).toMatchObject({ code: 'expired' });
  });

  // The caller of /init knows the `state`, so it must not pass for the `result`.
  test('neither the state nor the result of the other kind is taken', async () => {
    const { url } = await call('init');
    await consent(url);
    const state = new URL(url).searchParams.get('state');
    const other = await callFunction(
      backend,
      'owner',
      `${kind === 'gmail' ? 'microsoft' : 'gmail'}-sender/init`,
      {},
    );
    const foreign = (await consent(other.url)).searchParams.get('result');
    for (const result of [state, foreign, 'x', '']) {
      expect(await call('complete', 'owner', { result })).toMatchObject({ code: 'expired' });
    }
  });

  test.each(['init', 'complete', 'disconnect'])('/%s is for the owner alone', async (action) => {
    await connectMailbox(backend, kind);
    expect(await call(action, 'office')).toMatchObject({ code: 'not_owner' });
    expect(await call(action, 'crew')).toMatchObject({ code: 'not_owner' });
    expect(await call(action, 'nobody')).toMatchObject({ code: 'not_signed_in' });
    expect(await connected()).toHaveLength(1);
  });

  test('the way back leads into the app or to our site, and nowhere else', async () => {
    const app = await backend.clientFor('owner');
    const landingFrom = async (origin: string) => {
      const { data } = await app.functions.invoke(`${kind}-sender/init`, { headers: { origin } });
      return (await consent(data.url, 'deny')).href;
    };
    const site = region().settings.SITE_URL!;
    expect(await landingFrom(site)).toBe(`${site}/auth-callback.html?reason=denied`);
    expect(await landingFrom('http://other.localhost')).toBe(`tavrel://${kind}-return?reason=denied`);

    const path = `${region().url}/functions/v1/${kind}-sender/return`;
    const { headers } = await fetch(`${path}?code=x&state=https://evil.example`, { redirect: 'manual' });
    expect(headers.get('location')).toBe(`tavrel://${kind}-return?reason=expired`);
  });

  test('the way back can lead over a domain of our own', async () => {
    const { settings } = region();
    settings.MAILBOX_RETURN_URL = 'https://api.tavrel.example';
    const { url } = await call('init');
    delete settings.MAILBOX_RETURN_URL;
    expect(new URL(url).searchParams.get('redirect_uri')).toBe(
      `https://api.tavrel.example/functions/v1/${kind}-sender/return`,
    );
  });

  test('without its settings this kind of mailbox is not offered', async () => {
    const { settings } = region();
    const name = `${kind.toUpperCase()}_CLIENT_SECRET`;
    const secret = settings[name]!;
    delete settings[name];
    expect(await call('status')).toMatchObject({ success: true, available: false, connected: false });
    expect(await call('init')).toEqual({ success: false, code: 'unavailable' });
    settings[name] = secret;
  });
});
