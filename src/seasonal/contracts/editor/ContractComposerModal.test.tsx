import { render, screen, waitFor, within } from '@testing-library/react';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Row } from '../../../../local/rows';
import { signInApp } from '../../../../tests/support/app';
import { freshBackend } from '../../../../tests/support/backend';
import { READY_TO_BILL, setBusiness } from '../../../../tests/support/cards';
import { field, type } from '../../../../tests/support/fields';
import { people } from '../../../../tests/support/people';
import { aClient, aSeasonalPlan } from '../../../../tests/support/records';
import { settledRequests } from '../../../../tests/support/requests';
import { button, findAndPress, isOff, press } from '../../../../tests/support/taps';
import { setCachedBusinessId, setCachedCountry } from '@/core/identity';
import { TaxQuestionSheet } from '@/invoicing/setupGate/TaxQuestionSheet';
import { pickDocument } from '@/platform/documents';
import { files } from '@/platform/files';
import type { Contract } from '../contractRow';
import { contractDocumentUrl, listClientContracts } from '../store';
import { ContractComposerModal } from './ContractComposerModal';

vi.mock('@/platform/documents', () => ({ canPickDocuments: () => true, pickDocument: vi.fn() }));

const backend = freshBackend();
const ROWS = '/rest/v1/contracts';
const PROFILE = { path: '/rest/v1/profiles' };
const ACTIONS = { path: '/functions/v1/contract-actions' };

const onClose = vi.fn();
const onSaved = vi.fn();
const onSent = vi.fn();

const home_address = '1 Main St, Austin, TX 78701';

beforeAll(async () => {
  await setBusiness(backend, { ...READY_TO_BILL, country: 'US', tzid: 'America/Chicago', home_address });
  await signInApp(backend, 'owner');
});
beforeEach(() => {
  vi.clearAllMocks();
  backend.faults.reset();
  setCachedBusinessId(people.owner.id);
  setCachedCountry('US');
});

/** The editor for a client in Austin. `season` is on offer or booked. */
async function open(
  fields: Partial<Row<'clients'>> = {},
  season?: Partial<Row<'seasonal_plans'>>,
  isBooked = false,
) {
  const client = aClient({ name: 'Gil Park', address_text: '16 Elm St, Austin, TX 78701', ...fields });
  await backend.insert('clients', [client]);
  const plan = season ? aSeasonalPlan({ client_id: client.id, ...season }) : null;
  if (plan && isBooked) await backend.insert('seasonal_plans', [plan]);
  const draw = (existing: Contract | null, visible = true) => (
    <ContractComposerModal
      seedIsQuote={!isBooked}
      visible={visible}
      client={client}
      plan={plan}
      existing={existing}
      seasonId={(isBooked && plan?.id) || null}
      originQuoteId={null}
      onClose={onClose}
      onSaved={onSaved}
      onSent={onSent}
    />
  );
  const { rerender } = render(draw(null));
  const saved = async () => {
    const found = await listClientContracts(people.owner.id, client.id);
    return found.ok ? found.value : [];
  };
  return {
    plan,
    saved,
    close: () => rerender(draw(null, false)),
    edit: async () => {
      const [draft] = await saved();
      rerender(draw(null, false));
      rerender(draw(draft!));
    },
  };
}

const says = (text: RegExp) => screen.findByRole('alert', { name: text });

async function review() {
  press('Review');
  await screen.findByRole('heading', { name: 'Review contract' });
}

/** The editor still ignores taps when its message appears. */
const goBack = () =>
  waitFor(() => {
    press('Back');
    button('Review');
  });

async function fillIn() {
  press(/^Use the Tavrel template/);
  type('Service', 'Mowing');
  type('Price', '40');
  await review();
}

test('a contract’s price waits until the owner has said how the business handles tax', async () => {
  onTestFinished(() => setBusiness(backend, READY_TO_BILL));
  await setBusiness(backend, { invoice_setup_complete: false });
  render(<TaxQuestionSheet />);
  await open();
  press('Cancel', within(await screen.findByRole('dialog', { name: 'Tax details' })));
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
});

test('who lacks a business address hears of it before they fill in the form', async () => {
  onTestFinished(() => setBusiness(backend, { home_address }));
  await setBusiness(backend, { home_address: null });
  await open();
  await says(/^Add your business address in Settings first/);
  button(/^Use the Tavrel template/);
});

test('a review waits for the business’s details, and says when they can’t be read', async () => {
  const details = backend.faults.next(PROFILE, 'cut', { times: Infinity });
  await open();
  press(/^Use the Tavrel template/);
  type('Service', 'Mowing');
  type('Price', '40');
  press('Review');
  await says(/connection/i);
  details.release();
  await review();
});

test('who goes back while a review waits is not led on by the answer', async () => {
  const details = backend.faults.next(PROFILE, 'stall');
  await open();
  press(/^Use the Tavrel template/);
  type('Service', 'Mowing');
  type('Price', '40');
  press('Review');
  press('Back');
  details.release();
  await settledRequests(backend);
  expect(screen.queryByRole('heading', { name: 'Review contract' })).toBeNull();
  button(/^Use the Tavrel template/);
});

test('an editor that was closed before the details came asks nothing', async () => {
  onTestFinished(() => setBusiness(backend, READY_TO_BILL));
  await setBusiness(backend, { invoice_setup_complete: false });
  render(<TaxQuestionSheet />);
  const details = backend.faults.next(PROFILE, 'stall');
  const { close } = await open();
  close();
  details.release();
  await settledRequests(backend);
  expect(screen.queryByRole('dialog', { name: 'Tax details' })).toBeNull();
});

test('a draft whose answers are lost is saved once, and then sent', async () => {
  const { saved } = await open();
  await fillIn();
  backend.faults.next({ method: 'POST', path: ROWS }, 'lost-answer');
  press('Save as draft');
  await says(/No connection/);
  await goBack();
  type('Price', '45');
  await review();
  press('Share the link');
  await waitFor(() => expect(onSent).toHaveBeenCalled());
  const [contract, ...others] = await saved();
  expect(others).toEqual([]);
  expect(contract).toMatchObject({ status: 'sent', terms: { priceCents: 4500 } });
  expect(onSent).toHaveBeenCalledWith(
    expect.objectContaining({ id: contract!.id, status: 'sent' }),
    'share',
    { url: expect.stringContaining(contract!.share_token), email: null },
  );
});

test('nobody leaves the editor while it sends', async () => {
  await open();
  await fillIn();
  const sending = backend.faults.next(ACTIONS, 'late-answer');
  press('Share the link');
  await waitFor(() => expect(backend.faults.requests(ACTIONS)).toHaveLength(1));
  press('Back');
  expect(screen.getByRole('heading', { name: 'Review contract' })).toBeTruthy();
  sending.release();
  await waitFor(() => expect(onSent).toHaveBeenCalled());
});

test.each([
  ['a refusal', 400, { code: 'too_soon' }, /It was just sent/, false],
  ['an answer that tells nothing', 502, {}, /could not confirm whether this agreement was sent/, true],
])(
  'after %s a contract can be sent again only if it surely didn’t go',
  async (...[, status, body, text, isLocked]) => {
    const { saved } = await open();
    await fillIn();
    backend.faults.next(ACTIONS, { status, body });
    press('Share the link');
    await says(text);
    await goBack();
    await review();
    expect([isOff('Share the link'), isOff('Save as draft')]).toEqual([isLocked, isLocked]);
    expect(await saved()).toMatchObject([{ status: 'draft' }]);
  },
);

test('mending the draft for an offer leaves its schedule and price', async () => {
  const { saved, edit } = await open(
    {},
    { total_visits: 10, total_payments: 2, monthly_amount_cents: 12_000 },
  );
  press(/^Use the Tavrel template/);
  await review();
  press('Save as draft');
  await waitFor(() => expect(onSaved).toHaveBeenCalled());
  const [before] = await saved();
  expect(before).toMatchObject({ seasonal_plan_id: null, terms: { includedVisits: 10, payments: 2 } });

  await edit();
  type('What’s included', 'Edging');
  await review();
  press('Save as draft');
  await waitFor(() => expect(onSaved).toHaveBeenCalledTimes(2));
  expect(await saved()).toMatchObject([{ id: before!.id, terms: { ...before!.terms, included: 'Edging' } }]);
});

test.each([
  ['no price', {}, '', /Enter a price/],
  ['another state on record', { state: 'CA' }, '40', /Add the state to the client’s service address/],
  ['no seller’s name in Ohio', { address_text: '1 Main St, Dayton, OH 45402' }, '40', /Ohio requires/],
])('a contract with %s can’t be reviewed', async (_case, client, price, problem) => {
  await open(client);
  press(/^Use the Tavrel template/);
  type('Service', 'Mowing');
  type('Price', price);
  await waitFor(() => {
    press('Review');
    expect(screen.getByRole('alert', { name: problem })).toBeTruthy();
  });
});

test('a season’s own PDF is uploaded, and another one becomes a draft of its own', async () => {
  const pick = async (name: string, more = {}) => {
    vi.mocked(pickDocument).mockResolvedValue({ uri: `file:${name}`, name, mimeType: '', ...more });
    await findAndPress(/^(Choose a PDF|.+, Tap to choose a different file)/);
  };
  vi.spyOn(files, 'base64At').mockImplementation(async (address) => btoa(`%PDF ${address}`));
  const { plan, saved } = await open({}, {}, true);
  press(/^Upload your own PDF/);
  await pick('Terms.docx');
  await says(/isn’t a PDF/);
  await pick('Terms.pdf', { size: 10_485_761 });
  await says(/over 10 MB/);
  await pick('Terms.PDF', { size: 10_485_760 });
  await waitFor(() => expect(field('Name the client sees').value).toBe('Terms'));
  await review();
  backend.faults.next(ACTIONS, { status: 400, body: { code: 'too_soon' } });
  press('Share the link');
  await says(/just sent/);
  await goBack();
  await pick('Newer.pdf');
  await review();
  press('Save as draft');
  await waitFor(() => expect(onSaved).toHaveBeenCalled());
  const drafts = await saved();
  expect(drafts).toMatchObject([
    { document_name: 'Newer.pdf', seasonal_plan_id: plan!.id },
    { document_name: 'Terms.PDF', seasonal_plan_id: plan!.id },
  ]);
  const pdf = await fetch((await contractDocumentUrl(drafts[0]!.document_path!))!);
  expect(await pdf.text()).toBe('%PDF file:Newer.pdf');
});
