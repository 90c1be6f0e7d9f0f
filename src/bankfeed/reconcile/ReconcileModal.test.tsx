/*
 * Drives the reconcile sheet as a user would, from picking a statement to the summary, and checks
 * both the texts shown and the bodies sent. The picker, the dialogs and the server call are spied
 * on, so a test queues replies in the order in which the flow will ask for them. Replies to
 * uploads come first, then one for each payment or refusal sent, plus one more where a lost answer
 * makes a payment go out again. Deposits are in dollars, while invoiceCents and amountCents are in
 * cents, so 90 and 9000 are the same money.
 */
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { button, findAndPress, press } from '../../../tests/support/taps.ts';
import { chooseDialog } from '@/core/dialogs';
import { setCachedBusinessId, setCachedCountry } from '@/core/identity';
import type {
  MatchCandidate,
  MatchedCredit,
  ReviewCredit,
  StatementReading,
} from '../../../supabase/functions/_shared/bank/types';
import { pickStatement } from './pickStatement';
import { invoke, ReconcileCallError } from './reconcileCall';
import { ReconcileModal } from './ReconcileModal';

// With spy, the modules keep their real exports, so ReconcileCallError still works with instanceof
// while invoke takes the queued replies.
vi.mock('@/core/dialogs', { spy: true });
vi.mock('./pickStatement', { spy: true });
vi.mock('./reconcileCall', { spy: true });

const statement = { csvText: 'Date,Details,Amount' };
const onClose = vi.fn();
const onCompleted = vi.fn();

// The reset also drops replies that an earlier test queued but didn't use up. It has to come
// first, because it would undo the picker that is set after it.
beforeEach(() => {
  vi.resetAllMocks();
  setCachedBusinessId('business');
  setCachedCountry('AU');
  // Keeps the contract of the real picker: onPicked is asked first, and the result is null if the
  // file is no longer wanted.
  vi.mocked(pickStatement).mockImplementation(async (_source, { onPicked }) =>
    onPicked() ? statement : null,
  );
});
afterEach(cleanup);

const aCredit = (description: string, amount = 90) => ({
  amount,
  date: '2026-03-02',
  description,
  fingerprint: description,
});
const aMatch = (invoiceId: string): MatchedCredit => ({
  proposal: `p-${invoiceId}`,
  credit: aCredit(`INV ${invoiceId}`),
  invoiceId,
  reason: 'reference',
});
const aReview = (description: string, ...candidates: MatchCandidate[]): ReviewCredit => ({
  proposal: `p-${description}`,
  credit: aCredit(description),
  candidates,
});
/**
 * Without short, job or invoices, this candidate can only be recorded as income or refused.
 */
const kimsIncome: MatchCandidate = {
  invoiceIds: [],
  note: 'income',
  clientId: 'kim',
  clientName: 'Kim Hale',
};

const invoice = (number: number) => ({ number, clientName: 'Tess Carr', total: 90 });
/**
 * The number keys become strings, so the id '601' finds its invoice. A field given by a test
 * replaces the default as a whole and isn't merged into it.
 */
const aReading = (fields: Partial<StatementReading> = {}) => ({
  success: true,
  matched: [],
  review: [],
  already: [],
  unmatched: [],
  ignored: { debits: 1, invalid: 0 },
  stripePayouts: 0,
  duplicateCount: 0,
  truncated: false,
  invoiceIndex: { 601: invoice(601), 602: invoice(602), 603: invoice(603) },
  ...fields,
});

/**
 * An error without a code counts as a lost answer, which makes confirmPayments send the payment
 * once more.
 */
const lost = () => new ReconcileCallError();
/**
 * A refusal has a code and isn't sent again. The settled part tells how the deposit was recorded
 * elsewhere.
 */
const refused = (code: string, settled?: object) => new ReconcileCallError({ code, settled });

/** What was sent to record or refuse payments. */
const answers = () =>
  vi
    .mocked(invoke)
    .mock.calls.flatMap(([name, body]) => (name === 'confirm-statement-payment' ? [body] : []));

/**
 * Queues the replies before the press, since picking the file leads on to the call. The returned
 * function shows or hides the same mounted modal, so a test can close and reopen it without losing
 * the component's state.
 */
async function upload(...replies: object[]) {
  for (const reply of replies) vi.mocked(invoke).mockResolvedValueOnce({ ...reply });
  const modal = (visible: boolean) => (
    <ReconcileModal visible={visible} onClose={onClose} onCompleted={onCompleted} />
  );
  const { rerender } = render(modal(true));
  await findAndPress('UPLOAD STATEMENT');
  return (visible: boolean) => rerender(modal(visible));
}

test('asks which amounts are deposits, and records what is ticked', async () => {
  const question = {
    success: true,
    needsDirection: true,
    positive: [],
    negative: [{ amount: -90, description: 'T CARR' }],
  };
  // The first reply makes the sheet ask for the direction, and the second answers the upload that
  // is sent again with it.
  await upload(question, aReading({ matched: [aMatch('601'), aMatch('602')] }));
  await screen.findByText('Which of these are deposits?');
  screen.getByText('−$90.00 · T CARR');
  expect(screen.queryByText('These positive amounts are deposits')).toBeNull();
  press(/^These negative amounts are deposits/);
  await screen.findByText('Matched (2)');
  // JSON drops keys that are undefined, so this compares what a request would carry.
  const [first, second] = vi.mocked(invoke).mock.calls.map(([, body]) => JSON.parse(JSON.stringify(body)));
  expect(first).toEqual({
    ...statement,
    flowVersion: 2,
    shortPayments: true,
    currency: 'AUD',
    language: 'en',
  });
  expect(second).toEqual({ ...first, creditDirection: 'negative' });

  // Both matches start ticked, so this click takes INV-602 out and leaves one payment to send.
  fireEvent.click(screen.getByRole('checkbox', { name: /INV-602 · Tess Carr · \$90\.00/ }));
  // The first answer gets lost, and the second try finds the payment recorded.
  vi.mocked(invoke).mockRejectedValueOnce(lost()).mockResolvedValueOnce({ success: true, amountCents: 9000 });
  press('MARK 1 PAID');
  await screen.findByText('1 invoice marked paid');
  screen.getByText('$90.00 reconciled');
  const sent = { proposal: 'p-601', invoiceIds: ['601'] };
  // The retry has to carry the same proposal and invoices as the first try.
  expect(answers()).toEqual([sent, sent]);
  expect(onCompleted).toHaveBeenCalledOnce();
});

test('tells each payment that was recorded elsewhere, refused or left in doubt', async () => {
  await upload(aReading({ matched: [aMatch('601'), aMatch('602'), aMatch('603')] }));
  await screen.findByText('Matched (3)');
  const settled = { mode: 'full', amountCents: 8000 };
  // Payments are sent one after another, so the replies fall to INV-601, INV-602 and INV-603 in
  // turn. The last two both go to INV-603, whose first try gets lost.
  vi.mocked(invoke)
    .mockRejectedValueOnce(refused('reconcile_settle_conflict', settled))
    .mockRejectedValueOnce(refused('reconcile_invoice_changed'))
    .mockRejectedValueOnce(lost())
    .mockRejectedValueOnce(lost());
  press('MARK 3 PAID');
  await screen.findByText('1 invoice marked paid');
  // The sum takes the 8000 cents reported as settled, not the $90.00 of the deposit. The conflict
  // counts as paid, since the money is recorded.
  screen.getByText('$80.00 reconciled');
  screen.getByText('INV-601: This payment was already recorded, as paid in full.');
  screen.getByText('2 failed:');
  // The lookahead makes sure that a clear refusal isn't reported as an unknown outcome.
  screen.getByText(/^INV-602: (?!Confirmation)/);
  screen.getByText(/^INV-603: Confirmation wasn't received/);
  // One call each for the two refusals and two for the lost answer: 1 + 1 + 2.
  expect(answers()).toHaveLength(4);
});

test('a refusal that fails stays with its deposit', async () => {
  await upload(aReading({ review: [aReview('first', kimsIncome), aReview('second', kimsIncome)] }));
  const [first, second] = await screen.findAllByRole('radio', { name: /^Kim Hale/ });
  // The dialog answers with a position: recording the income is 0 and refusing it is 1.
  const refuse = 1;
  vi.mocked(chooseDialog).mockResolvedValue(refuse);
  // Held open so that the saving text can be seen before the answer arrives.
  const answer = Promise.withResolvers<Record<string, unknown>>();
  vi.mocked(invoke).mockRejectedValueOnce(lost()).mockReturnValueOnce(answer.promise);
  fireEvent.click(first!);
  await within(first!).findByText('Could not save this answer. Tap to retry.');
  // Both deposits propose the same client, so the failure must be tied to its deposit and not to
  // the client.
  within(second!).getByText('Record as income');

  fireEvent.click(first!);
  await within(first!).findByText('Saving your answer…');
  answer.resolve({ success: true });
  await within(first!).findByText('Not this invoice. It stays open.');
  const refusal = { proposal: 'p-first', clientId: 'kim', settle: 'reject' };
  expect(answers()).toEqual([refusal, refusal]);
  expect(first!.getAttribute('aria-disabled')).toBe('true');
});

test('warns before money counts twice, as income and as a paid invoice', async () => {
  const review = [
    aReview('first', kimsIncome),
    aReview('second', { ...kimsIncome, clientName: 'Pam Worth', hasInvoices: true }),
  ];
  await upload(aReading({ review }));
  // Null cancels both dialogs, so only their questions are left to compare.
  vi.mocked(chooseDialog).mockResolvedValue(null);
  fireEvent.click(await screen.findByRole('radio', { name: /^Kim Hale/ }));
  fireEvent.click(screen.getByRole('radio', { name: /^Pam Worth/ }));
  const twice = vi.mocked(chooseDialog).mock.calls.map(([{ message }]) => message!.includes('counts twice'));
  // Only the second candidate has hasInvoices, which adds the warning to the message.
  expect(twice).toEqual([false, true]);
});

test('a short payment is recorded as the owner says', async () => {
  // The deposit is $90.00 and the invoice 10000 cents, so the discount offered is $10.00.
  const short = { invoiceCents: 10000, discountable: true };
  const candidate = { invoiceIds: ['601'], note: 'short_name', short };
  await upload(aReading({ matched: [aMatch('601')], review: [aReview('T CARR', candidate)] }));
  const row = await screen.findByRole('radio', { name: /INV-601 · Tess Carr · \$100\.00/ });
  within(row).getByText('Already ticked above');
  // Unticks the match for INV-601, which would otherwise pay the same invoice as the short
  // payment.
  fireEvent.click(screen.getByRole('checkbox'));
  // Position 0 is the discount here, because a discountable candidate lists it first.
  vi.mocked(chooseDialog).mockResolvedValue(0);
  fireEvent.click(row);
  await within(row).findByText(/Paid \$90\.00 with a discount/);
  expect(chooseDialog).toHaveBeenCalledWith({
    title: 'Is this invoice paid?',
    message: expect.stringContaining('$90.00 arrived for INV-601, which is $100.00.'),
    items: [
      expect.objectContaining({ label: 'Paid $90.00 · $10.00 discount' }),
      expect.objectContaining({ label: 'Paid in full ($100.00)' }),
      expect.objectContaining({ label: 'Not this invoice' }),
    ],
  });
  vi.mocked(invoke).mockResolvedValueOnce({ success: true, amountCents: 9000 });
  press('MARK 1 PAID');
  await screen.findByText('1 invoice marked paid');
  expect(answers()).toEqual([
    { proposal: 'p-T CARR', invoiceIds: ['601'], settle: 'discount', language: 'en' },
  ]);
});

test('ticks nothing that may have been read wrongly', async () => {
  const fileRead = { kind: 'pdf', check: 'suspect', skipped: 2 };
  await upload({ ...aReading({ matched: [aMatch('601')] }), fileRead });
  const warning = await screen.findByRole('alert');
  expect(warning.textContent).toMatch(/may have been read wrongly.*2 lines couldn't be read/);
  // In the other tests a match starts ticked. Here the suspect check must leave it unticked,
  // though it is still a match.
  button('NOTHING SELECTED');
});

test('shows the lines of a CSV that could not be read', async () => {
  await upload(aReading({ ignored: { debits: 1, invalid: 1, unread: ['02/03/2026 T CARR 1 090.00'] } }));
  const note = await screen.findByText(/^1 line couldn't be read/);
  expect(note.textContent).toContain('T CARR 1 090.00');
});

test('records nothing for another business than the one that uploaded', async () => {
  await upload(aReading({ matched: [aMatch('601')] }));
  await screen.findByText('Matched (1)');
  // The switch comes after the reading, so the proposals on screen belong to the earlier business.
  setCachedBusinessId('another');
  press('MARK 1 PAID');
  await screen.findByText(/^Your selection or billing account changed/);
  expect(answers()).toEqual([]);
});

test('an answer that comes after the sheet was closed shows nothing', async () => {
  let answer: (reply: Record<string, unknown>) => void = () => {};
  // Queued before upload, which gets no replies of its own here, so the test decides when the
  // answer comes.
  vi.mocked(invoke).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const show = await upload();
  await screen.findByText('Matching…');
  // Closing and reopening each reset the flow, so the pending answer belongs to a round that is
  // over.
  show(false);
  show(true);
  await waitFor(() => button('UPLOAD STATEMENT'));
  // Inside act, the late answer runs through the flow before the check, which could otherwise pass
  // too early.
  await act(async () => answer(aReading({ matched: [aMatch('601')] })));
  expect(screen.queryByText('Matched (1)')).toBeNull();
});

test('an answer without its lists is a failed reading', async () => {
  // Success alone isn't enough: the missing lists must lead to the error view and not to an empty
  // review.
  await upload({ success: true, matched: [] });
  await screen.findByText("Couldn't read that statement. Check your signal and try again.");
  button('TRY ANOTHER FILE');
});
