import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { CardsError } from '../../../local/outside/cards/ledger.ts';
import { follow, setBusiness } from '../../../tests/support/cards.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { hasBegunCards } from '../_shared/invoices/capability.ts';

const backend = freshBackend();
const region = () => backend.regions.AU;
const returnUrl = () => `${region().url}/functions/v1/mobile-redirect`;
const BACK = 'tavrel://stripe-return';
const [HOSTED, LINKING, COMPLETE, SESSION] = [
  'stripe-connect-onboarding',
  'stripe-connect-oauth/init',
  'stripe-connect-oauth/complete',
  'stripe-create-account-session',
];

beforeEach(async () => {
  backend.faults.reset();
  region().cards.events.hold(false);
  await setBusiness(backend, {
    country: 'AU',
    stripe_account_id: null,
    stripe_onboarded: false,
    stripe_bank_debits: [],
  });
});

const begin = (name: string) => callFunction(backend, 'owner', name, { returnUrl: returnUrl() });
const complete = (result: string | null, who: PersonName = 'owner') =>
  callFunction(backend, who, COMPLETE, { result });
const profile = async (who: PersonName = 'owner') =>
  (await region().db.query('select * from profiles where id = $1', [people[who].id])).rows[0];

/** Where the processor's page leads after the owner's choice. */
async function choose({ url }: { url: string }, choice: string) {
  const response = await fetch(url, {
    method: 'POST',
    body: new URLSearchParams({ choice }),
    redirect: 'manual',
  });
  return response.headers.get('location')!;
}

test('onboarding goes on with one account, whose state the profile has at each return, also without events', async () => {
  region().cards.events.hold();
  const [link, session] = await Promise.all([begin(HOSTED), begin(SESSION)]);
  expect(session).toMatchObject({
    client_secret: expect.any(String),
    publishable_key: 'pk_test_AU',
    platform: 'au',
  });
  // An owner who closes the form hasn't begun.
  expect(hasBegunCards(await profile())).toBe(false);
  expect(await follow(await choose(link, 'cancel'))).toBe(BACK);
  expect(await profile()).toMatchObject({ stripe_onboarded: false, stripe_platform: 'au' });
  expect(hasBegunCards(await profile())).toBe(false);
  expect(await follow(await follow(link.url))).toBe(`${BACK}?error=setup_failed`);

  await follow(await choose(await begin(HOSTED), 'refuse'));
  expect(await profile()).toMatchObject({
    stripe_onboarded: false,
    stripe_requirements_due: ['individual.verification.document'],
  });
  await follow(await choose(await begin(HOSTED), 'finish'));
  expect(await profile()).toMatchObject({
    stripe_onboarded: true,
    stripe_bank_debits: ['payto', 'au_becs_debit'],
    stripe_requirements_due: [],
  });
  expect(region().cards.ledger.list('account')).toHaveLength(1);
});

test('an account that the processor refused to open can be opened later', async () => {
  const { accounts } = region().cards;
  const open = vi.spyOn(accounts, 'open').mockImplementationOnce(() => {
    throw new CardsError(400, 'Complete your platform profile first.');
  });
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => {
    open.mockRestore();
    vi.useRealTimers();
  });
  // The processor repeats the refusal for some minutes. The clock skips them, so that later tests don't meet it.
  const minutesLater = () => vi.setSystemTime(Date.now() + 20 * 60_000);
  minutesLater();
  expect((await begin(HOSTED)).code).toBe('setup_failed');
  minutesLater();
  expect((await begin(HOSTED)).success).toBe(true);
});

/** The `result` in the link back to the app, after the account's holder has made a `choice`. */
async function linkingResult(choice = 'finish') {
  const back = new URL(await follow(await choose(await begin(LINKING), choice)));
  expect(back.href).toMatch(`${BACK}?result=`);
  return back.searchParams.get('result');
}

test('an owner links an account, and may ask for it again when the answer was lost', async () => {
  const result = await linkingResult();
  expect(await profile()).toMatchObject({ stripe_onboarded: false, stripe_account_id: null });
  expect(await complete(result)).toEqual({ success: true });
  const linked = await profile();
  expect(linked).toMatchObject({ stripe_onboarded: true, stripe_account_id: expect.any(String) });
  expect(await complete(result)).toEqual({ success: true });
  expect((await profile()).stripe_account_id).toBe(linked.stripe_account_id);
  // A linked account is asked to take bank debits too.
  await vi.waitFor(async () => expect((await profile()).stripe_bank_debits).toContain('payto'));
});

test('no account is linked that its holder keeps, or that is of another country', async () => {
  expect(await follow(await choose(await begin(LINKING), 'cancel'))).toBe(`${BACK}?error=access_denied`);
  expect((await complete(await linkingResult('abroad'))).code).toBe('country_mismatch');
  expect(await profile()).toMatchObject({ stripe_onboarded: false, stripe_account_id: null });
});

// An owner could begin, and then have another owner agree on the processor's page.
test('an account goes to nobody when one owner began and another agreed', async () => {
  const before = await profile('stranger');
  const { url } = await begin(LINKING);
  const result = new URL(await follow(await choose({ url }, 'finish'))).searchParams.get('result');
  const answers = [
    await complete(result, 'stranger'),
    await complete(new URL(url).searchParams.get('state')),
  ];
  expect((await profile()).stripe_account_id).toBeNull();
  expect(await profile('stranger')).toEqual(before);
  expect(answers.map(({ code }) => code)).toEqual(['setup_failed', 'setup_failed']);
});

test('an account waits ten minutes for its owner', async () => {
  const result = await linkingResult();
  await region().db.query(`update account_setups set created_at = now() - interval '11 minutes'`);
  expect((await complete(result)).code).toBe('setup_failed');
  expect((await profile()).stripe_account_id).toBeNull();
});

test('no account is linked by a state that is made up, used, old or of the other way', async () => {
  const stateOf = (url: string) => new URL(url).searchParams.get('state');
  const old = stateOf((await begin(LINKING)).url);
  await region().db.query(`update account_setups set created_at = now() - interval '2 hours'`);
  const cancelled = await choose(await begin(LINKING), 'cancel');
  await follow(cancelled);
  const hosted = stateOf(await choose(await begin(HOSTED), 'cancel'));
  const { stripe_account_id } = await profile();

  for (const state of [people.owner.id, 'x', old, stateOf(cancelled), hosted]) {
    const back = await follow(`${returnUrl()}?state=${state}&code=${region().cards.accounts.grant('AU')}`);
    expect(back).not.toContain('result');
    expect(await profile()).toMatchObject({ stripe_account_id });
  }
});

test('it leads only into the app or to our site, and with no words of the caller', async () => {
  const app = await backend.clientFor('owner');
  const landingFrom = async (origin: string) => {
    const { data } = await app.functions.invoke(LINKING, { headers: { origin } });
    return follow(await choose(data, 'cancel'));
  };
  const site = region().settings.SITE_URL!;
  expect(await landingFrom(site)).toBe(`${site}/auth-callback.html?error=access_denied`);
  expect(await landingFrom('http://other.localhost')).toBe(`${BACK}?error=access_denied`);
  expect(await follow(`${returnUrl()}?error=Call+this+number`)).toBe(`${BACK}?error=setup_failed`);
  expect((await callFunction(backend, 'owner', HOSTED, { returnUrl: 'https://evil.example' })).code).toBe(
    'invalid_request',
  );
});

test.each([HOSTED, LINKING, COMPLETE, SESSION])(
  '%s is for the owner, in a country where we take cards',
  async (name) => {
    expect((await callFunction(backend, 'office', name, {})).code).toBe('owner_required');
    expect((await callFunction(backend, 'nobody', name, {})).code).toBe('unauthorized');
    await setBusiness(backend, { country: null });
    expect((await begin(name)).code).toBe('unsupported_country');
  },
);

test('no account is linked in the US', async () => {
  await setBusiness(backend, { country: 'US' });
  expect((await begin(LINKING)).code).toBe('oauth_unavailable_us');
});

test('events keep the profile current, until the owner takes our access away', async () => {
  const { accounts, events } = region().cards;
  await complete(await linkingResult());
  const id = (await profile()).stripe_account_id;
  accounts.setBalance(id, 900);
  await accounts.change(id, { settings: { payouts: { schedule: { interval: 'manual' } } } });
  expect(await profile()).toMatchObject({
    stripe_payout_interval: 'manual',
    stripe_pending_balance_cents: 900,
  });

  await events.send('account.application.deauthorized', {}, id); // late: the account has been linked again
  expect((await profile()).stripe_onboarded).toBe(true);
  await accounts.disconnect(id);
  expect(await profile()).toMatchObject({ stripe_account_id: null, stripe_onboarded: false });
});
