/*
 * Runs the contracts section of a client's page against a test backend, from a tap to what the
 * user sees. `open` writes a contract, renders the section through `Host` and waits for its row.
 * `choose` then taps that row and queues the words that answer the dialogs, one for each. The
 * tests read the outcome from the row's state and from three lists: dialog titles, toasts and
 * opened links. `change` plays the colleague or client who alters the contract while the screen
 * still shows the old one.
 */
import { act, render, screen, waitFor } from '@testing-library/react';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Row } from '../../../../local/rows';
import { signInApp } from '../../../../tests/support/app';
import { freshBackend } from '../../../../tests/support/backend';
import { READY_TO_BILL, setBusiness } from '../../../../tests/support/cards';
import { aWrittenContract, type ContractFields } from '../../../../tests/support/contracts';
import { field, type } from '../../../../tests/support/fields';
import { MAIL_EVENTS } from '../../../../tests/support/mail';
import { people } from '../../../../tests/support/people';
import { anInvoice, aSeasonalPlan } from '../../../../tests/support/records';
import { button, press } from '../../../../tests/support/taps';
import { __registerDialogHost, __registerToastHost, type DialogRequest } from '@/core/dialogs';
import {
  setCachedBusinessId,
  setCachedCountry,
  setCachedRole,
  setCachedSmsCopyMode,
  setCachedUserId,
} from '@/core/identity';
import { links } from '@/platform/links';
import { shareText } from '@/platform/share';
import { useClientContracts } from '../useClientContracts';
import { ClientContractsSection } from './ClientContractsSection';

vi.mock('@/platform/share', () => ({ shareText: vi.fn() }));

const backend = freshBackend();
const CHECK = { path: '/rest/v1/rpc/contracts_available' };
const ACTIONS = { path: '/functions/v1/contract-actions' };

/** What the user chooses or agrees to, by the words on the button. */
let answers: string[] = [];
const asked: string[] = [];
const told: string[] = [];
const texts: string[] = [];

beforeAll(async () => {
  await setBusiness(backend, { ...READY_TO_BILL, country: 'US', tzid: 'America/Chicago' });
  await signInApp(backend, 'owner');
});
beforeEach(() => {
  backend.faults.reset();
  // The reset above drops this fault too, so it has to be set again after it, for each test.
  backend.faults.next(MAIL_EVENTS, 'cut', { times: Infinity });
  setCachedUserId(people.owner.id);
  setCachedBusinessId(people.owner.id);
  setCachedRole('admin');
  setCachedCountry('US');
  setCachedSmsCopyMode(false);
  // Emptied in place, as the hosts below write to these same arrays.
  for (const list of [asked, told, texts]) list.length = 0;
  __registerToastHost(({ message }) => void told.push(message));
  __registerDialogHost(async (request) => {
    asked.push(request.title ?? '');
    // A question is agreed to only if the word is the one on its confirm button, so "Not yet"
    // declines. A list gets the place of the word instead.
    const answer = answers.shift();
    return request.kind === 'choose' ? placeOf(answer, request) : answer === confirmTextOf(request);
  });
  vi.spyOn(links, 'open').mockImplementation(async (url) => void texts.push(decodeURIComponent(url)));
});

const confirmTextOf = (request: DialogRequest) => 'confirmText' in request && request.confirmText;

function placeOf(answer: string | undefined, { items }: Extract<DialogRequest, { kind: 'choose' }>) {
  const place = items.findIndex(({ label }) => label === answer);
  // A word that isn't on the list would otherwise be returned as place -1 and hide a changed
  // label.
  if (answer && place < 0) throw new Error(`"${answer}" isn't offered`);
  return answer ? place : null;
}

interface HostProps {
  client: Row<'clients'>;
  plan: Row<'seasonal_plans'> | null;
  onState: (state: ReturnType<typeof useClientContracts>) => void;
}

function Host({ client, plan, onState }: HostProps) {
  const state = useClientContracts(client.id);
  onState(state);
  return (
    <ClientContractsSection
      state={state}
      client={client}
      plan={plan}
      autoPayPaused={false}
      hasAutoPayAuthority={false}
    />
  );
}

const shows = (text: string | RegExp) => screen.findByRole('button', { name: text });

/** A client's page with one contract on it. */
async function open(
  fields: ContractFields = {},
  client: Partial<Row<'clients'>> = {},
  plan: Row<'seasonal_plans'> | null = null,
) {
  const written = await aWrittenContract(backend, fields, client);
  // `Host` hands over a new state on each render, so this is replaced each time, and the `refresh`
  // returned below calls the latest one.
  let refresh = async () => {};
  render(<Host client={written.client} plan={plan} onState={(state) => (refresh = state.refresh)} />);
  // The list loads after the first render, and a tap before that would find no row.
  await shows(/^Service agreement/);
  return {
    ...written,
    refresh: () => act(() => refresh()),
    /** Taps the contract, and answers each dialog with the next of these words. */
    choose: (...words: string[]) => {
      answers = words;
      press(/^Service agreement/);
    },
  };
}

test('a text that the user can’t vouch for leaves the contract as not sent', async () => {
  const { choose } = await open({}, { phone: '(512) 555-0116', email: null });
  // The text is opened, but the last answer says that it didn't go, so the contract is ready and
  // still counts as not sent.
  choose('Send', 'Send by text', 'Not yet');
  await shows(/Not sent, Ready, not sent yet$/);
  expect(texts).toEqual([
    expect.stringMatching(/^sms:.*Hi Gil, Field & Daughters sent you .*\/contract\?t=/),
  ]);
});

test('a text that went makes it sent', async () => {
  const { choose } = await open({}, { phone: '(512) 555-0116' });
  choose('Send', 'Send by text', 'Yes, it went');
  await shows(/Sent, Sent /);
});

// Copying the link counts as sending, like sharing it. Dismissing doesn't, though the contract is
// ready by then.
test.each([
  ['shared', /Sent, Sent /, []],
  ['copied', /Sent, Sent /, ['Copied']],
  ['dismissed', /Not sent/, ['Not shared. The contract is ready; send it again when you’re ready.']],
] as const)('a link that was %s', async (outcome, state, said) => {
  vi.mocked(shareText).mockResolvedValue(outcome);
  const { choose } = await open({}, { email: null });
  choose('Send', 'Share the link');
  await shows(state);
  expect(told).toEqual(said);
});

test('an e-mail in trouble is told, and the text goes all the same', async () => {
  const { choose } = await open({}, { phone: '(512) 555-0116' });
  const url = 'https://tavrel.example/contract?t=1';
  // A canned answer takes the place of the real one: the call succeeds, but its email part reports
  // trouble.
  backend.faults.next(ACTIONS, { status: 200, body: { success: true, url, email: 'attention' } });
  choose('Send', 'Send by text and email', 'Yes, it went');
  await waitFor(() => expect(texts).toHaveLength(1));
  expect(told).toEqual([expect.stringMatching(/its email needs attention/)]);
});

test('a draft that a colleague has changed isn’t sent, and is read again', async () => {
  const { choose, change } = await open();
  // The row on the screen was read before this, so the send names an older version than the one
  // stored.
  await change(`title = 'Service agreement: Hedges'`);
  choose('Send', 'Send by email');
  await shows(/^Service agreement: Hedges, Draft/);
  expect(told).toEqual([expect.stringMatching(/changed on another phone/)]);
});

test('a draft from before the business charged tax is written anew before its client reads the price', async () => {
  // The backend is shared by these tests, so the tax settings must go back, even if this test
  // fails.
  onTestFinished(() => setBusiness(backend, { is_gst_registered: false, custom_tax_rate: null }));
  const { choose } = await open();
  await setBusiness(backend, { is_gst_registered: true, custom_tax_rate: 8.25 });
  choose('Send');
  await screen.findByRole('heading', { name: 'Edit contract' });
  // One dialog only, as Send opens the editor in place of asking how to send.
  expect(asked).toHaveLength(1);
});

test.each([
  ['by the server, if it can', {}, [], ['Gil Park was emailed.'], []],
  [
    'by text, if they have no e-mail address',
    { email: null, phone: '(512) 555-0116' },
    ['Send by text'],
    [],
    [expect.stringMatching(/withdrew the service agreement/)],
  ],
  ['not at all, if nothing reaches them', { email: null }, [], [], []],
])('of a withdrawn contract its client hears %s', async (_case, client, more, said, texted) => {
  const { choose } = await open({ status: 'sent' }, client);
  choose('Withdraw', 'Withdraw', ...more);
  await shows(/Withdrawn/);
  await waitFor(() => expect([told, texts]).toEqual([said, texted]));
  // The two dialogs are the choice of Withdraw and its confirmation. The client with a phone but
  // no e-mail adds a third, for the text.
  expect(asked).toHaveLength(2 + more.length);
});

test('what its client has signed meanwhile isn’t withdrawn, and shows as signed', async () => {
  const { choose, change } = await open({ status: 'sent' });
  // Signed after the row was read, so the screen still offers Withdraw and the refusal comes from
  // the attempt itself.
  await change(`status = 'signed', signed_at = now(), signed_name = 'Gil Park'`);
  choose('Withdraw', 'Withdraw');
  await shows(/Signed, Signed .* by Gil Park$/);
  expect(told).toEqual([expect.stringMatching(/has just changed/)]);
});

// The business's own cancellation is in California too, which shows that who cancelled is asked
// before the state's rule.
test.each([
  ['by its client', 'client', 'TX', /within 10 business days/],
  ['by its client in California', 'client', 'CA', /within 10 calendar days/],
  ['by the business', 'operator', 'CA', /^Review AutoPay and seasonal billing/],
] as const)('a signed contract that was cancelled %s leaves a warning', async (_case, by, state, warning) => {
  // `signed_at` must be set, as a cancelled contract that was never signed gives no warning.
  const at = '2026-03-02T15:30:00+00:00';
  const terms = { template: 'us_service_v1', client: { state } };
  await open({ status: 'cancelled', cancelled_by: by, signed_at: at, cancelled_at: at, terms });
  await screen.findByText(warning);
});

test('a client who cancels a contract that was linked to no season leaves a warning that their season bills', async () => {
  const plan = aSeasonalPlan({ client_id: 'gil', service_type: 'Hedges' });
  const at = '2026-03-02T15:30:00+00:00';
  const { client, change, refresh } = await open(
    { status: 'cancelled', cancelled_by: 'client', signed_at: at, cancelled_at: at },
    {},
    plan,
  );
  const warning = /isn’t linked to the Hedges season, which still bills/;
  await screen.findByText(warning);

  // The contract was for an offer that they never accepted.
  const offer = anInvoice({ client_id: client.id, type: 'quote' });
  await backend.insert('invoices', [offer]);
  // An offer without `accepted_at` still leaves the contract unlinked, so the warning stays.
  await change(`origin_quote_id = '${offer.id}'`);
  await refresh();
  await screen.findByText(warning);

  // It was for the offer of an earlier season, which has ended too.
  await backend.regions.AU.db.query('update invoices set accepted_at = now() where id = $1', [offer.id]);
  await refresh();
  // An accepted offer counts as a link to the season it became, so this line goes. The line about
  // refunds isn't checked here.
  await waitFor(() => expect(screen.queryByText(warning)).toBeNull());
});

test('a list that couldn’t be read again keeps what it had, and a tap tries once more', async () => {
  const { refresh, change } = await open();
  // `Infinity` keeps each further read failing until the reset below.
  backend.faults.next({ path: '/rest/v1/contracts' }, 'cut', { times: Infinity });
  await refresh();
  await shows(/^Service agreement.*, Draft/);
  backend.faults.reset();
  await change(`status = 'sent'`);
  press(/^Couldn’t load contracts/);
  // The kept row said Draft, so this state proves that the list was read anew.
  await shows(/^Service agreement.*, Not sent/);
  expect(screen.queryByText(/^Couldn’t load contracts/)).toBeNull();
});

test('a check that fails on a weak signal hides the list, but never what is being written', async () => {
  const { refresh } = await open();
  press('New contract');
  press(/^Use the Tavrel template/);
  type('Service', 'Hedges');
  // Only the next check fails, so the first refresh hides the list and the second brings it back.
  backend.faults.next(CHECK, { status: 500 });
  await refresh();
  expect(screen.queryByText('CONTRACTS')).toBeNull();
  // The editor must stay mounted while the list is gone, or the typed text, which was never saved,
  // would be lost.
  expect(field('Service').value).toBe('Hedges');
  await refresh();
  expect(button(/^Service agreement/)).toBeTruthy();
  expect(field('Service').value).toBe('Hedges');
});
