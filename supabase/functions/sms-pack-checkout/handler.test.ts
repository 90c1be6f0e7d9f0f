import { expect, onTestFinished, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { people } from '../../../tests/support/people.ts';
import {
  aTextableClient,
  SMS_SERVICE,
  sendWaitingTexts,
  withTextSender,
} from '../../../tests/support/sms.ts';

const backend = freshBackend();
withTextSender(backend);

const status = () => callFunction(backend, 'office', 'sms-sender-setup', { action: 'status' });
const checkout = (who: 'owner' | 'office') =>
  callFunction(backend, who, 'sms-pack-checkout', { action: 'checkout' });

test('a pack counts once it is paid, lets a waiting text go, and ends when it expires', async () => {
  const { cards, db } = backend.regions.AU;
  await backend.insert('sms_credits', [
    { user_id: people.owner.id, month: (await status()).usage.month, used: 249 },
  ]);
  // A text that takes two credits: the month's last one, and one of the pack.
  const bea = await aTextableClient(backend, { name: 'Wilhelmina-Marguerite Lowe' });
  await db.query('update jobs set service_type = $1 where id = $2', [
    'Lawn mowing, edging and hedge trim',
    bea.job.id,
  ]);
  await bea.send({ eta: '10:00' });

  expect(await checkout('office')).toEqual({ ok: false, error: 'forbidden' });
  const { url } = await checkout('owner');
  await cards.events.send('checkout.session.completed', cards.session(url.split('/').at(-1)));
  expect(await status()).toMatchObject({ usage: { left: 1 }, packs: { left: 0, waiting: 1 } });

  await cards.events.send('checkout.session.completed', await cards.finishPage(url));
  expect(cards.payments()).toMatchObject([{ amount: 2000, currency: 'aud' }]);
  backend.faults.next(SMS_SERVICE, { status: 429 });
  await sendWaitingTexts(backend);
  expect(await status()).toMatchObject({ usage: { used: 249, left: 251 }, packs: { left: 250 } });
  await sendWaitingTexts(backend);
  expect(await status()).toMatchObject({ usage: { used: 250, left: 249 }, packs: { left: 249, waiting: 0 } });
  expect(bea.texts()).toHaveLength(1);

  await db.query('update sms_packs set expires_at = now()');
  expect(await status()).toMatchObject({ usage: { left: 0 }, packs: { last_day: null } });
});

test('the buyer learns how it stands before the processor’s event has come, and others learn nothing', async () => {
  const { cards, db } = backend.regions.AU;
  const { url, pack } = await checkout('owner');
  const outcome = (who: 'owner' | 'office' | 'stranger', of = pack) =>
    callFunction(backend, who, 'sms-pack-checkout', { action: 'outcome', pack: of });
  expect(await outcome('owner')).toEqual({ ok: true, outcome: 'unpaid' });
  const refused = await checkout('owner');
  const refusedPage = await cards.finishPage(refused.url, 'card', 'settles_later');
  await cards.settle(refusedPage.payment_intent!, 'fails');
  expect(await outcome('owner', refused.pack)).toEqual({ ok: true, outcome: 'unpaid' });

  cards.events.hold();
  onTestFinished(() => cards.events.hold(false));
  const before = (await status()).packs.left;
  const { payment_intent } = await cards.finishPage(url, 'card', 'settles_later');
  expect(await outcome('owner')).toEqual({ ok: true, outcome: 'underway' });
  await cards.settle(payment_intent!);
  for (const _again of [1, 2]) expect(await outcome('owner')).toEqual({ ok: true, outcome: 'paid' });
  expect((await status()).packs.left).toBe(before + 250);

  expect(await outcome('office')).toEqual({ ok: false, error: 'forbidden' });
  await db.query('update sms_packs set user_id = $1 where id = $2', [people.stranger.id, pack]);
  expect(await outcome('owner')).toEqual({ ok: false, error: 'bad_request' });
});

test.each(['phone', 'browser'])('the checkout page leads back to the %s without an error', async (device) => {
  const { cards, settings } = backend.regions.AU;
  const site = settings.SITE_URL!;
  const app = await backend.clientFor('owner');
  const { data } = await app.functions.invoke('sms-pack-checkout', {
    body: { action: 'checkout' },
    headers: device === 'browser' ? { origin: new URL(site).origin } : {},
  });
  const { success_url, cancel_url } = cards.session(data.url.split('/').at(-1));
  expect(cancel_url).toBe(success_url);
  if (device === 'browser') return expect(success_url).toBe(`${site}/account/texts`);
  const back = await fetch(success_url, { redirect: 'manual' });
  expect(back.headers.get('location')).toBe('tavrel://stripe-return');
});
