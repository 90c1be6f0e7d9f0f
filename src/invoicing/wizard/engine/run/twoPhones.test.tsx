/*
 * Opens one invoice or visit in two wizards on the same backend, runs them one after the other,
 * and checks what the later one asks, where it ends up and what is stored. `answer` stands for the
 * user's reply to a dialog, so a reply must be queued before the run that asks for it. In the
 * choice between two versions, 0 saves one's own, 1 takes the stored one and null goes back. Other
 * cases check that a run's own lost answer, or changes that no user made, raise no question at
 * all.
 */
import { act } from '@testing-library/react';
import { expect, test } from 'vitest';
import { t } from '@/i18n/messages';
import { freshBackend } from '../../../../../tests/support/backend';
import { aVisitToBill, documentsOf } from '../../../../../tests/support/invoiceSending';
import { invoiceWizard } from '../../../../../tests/support/invoiceWizard';
import { aMailableInvoice } from '../../../../../tests/support/mail';
import { freshPhone } from '../../../../../tests/support/freshPhone';
import { aJob } from '../../../../../tests/support/records';
import { newBlankLine } from '../../../lines/lineItems';

const backend = freshBackend();
const phone = freshPhone(backend);
const { open, answer } = invoiceWizard();

/**
 * Both wizards load before either one runs, so the second still holds the old document once the
 * first has saved. That stale copy is what these tests are about.
 */
const openBoth = async (id: string) => ({ first: await open({ id }), second: await open({ id }) });

/** An invoice of 60 that is open on two phones. */
async function openTwice(fields: Parameters<typeof aMailableInvoice>[1] = {}) {
  const invoice = await aMailableInvoice(backend, fields);
  return { invoice, ...(await openBoth(invoice.job.id)) };
}

type Wizard = Awaited<ReturnType<typeof open>>;

/**
 * `setLines` replaces the whole list, so the current lines are read from `now` at each call; lines
 * from an earlier render would drop those added since.
 */
const addLine = ({ now }: Wizard, description: string, amount: number) =>
  act(() => now.setLines([...now.lines, { ...newBlankLine(), description, rate: amount, amount }]));

const totalsIn = ({ now }: Wizard) => now.lines.map(({ amount }) => amount);

// Both start from 60. The first phone saves 60 + 20 = 80, while the second holds 60 + 15 = 75.
// Going back leaves 80 stored and the second phone's lines on its screen, saving stores 75, and
// taking the other stores nothing new but shows 60 and 20.
test.each([
  ['goes back to it', null, { step: 'review' }, [60, 15], 80],
  ['saves it', 0, { step: 'done' }, [60, 15], 75],
  ['takes the other', 1, { step: 'review', mode: 'resend' }, [60, 20], 80],
])('who finds another version beside their own %s', async (_case, choice, state, lines, total) => {
  const { invoice, first, second } = await openTwice();
  addLine(first, 'Hedging', 20);
  addLine(second, 'Weeding', 15);
  await act(() => first.now.runProcessing('email'));

  // The question comes up inside the run, so its reply has to be waiting already. `Once` keeps it
  // from answering a further question.
  answer.mockResolvedValueOnce(choice as never);
  await act(() => second.now.runProcessing('email'));
  expect(answer.mock.calls[0]).toMatchObject([
    {
      items: [
        { label: 'Save mine: $75.00 · Mowing · Weeding' },
        { label: 'Keep what is saved: $80.00 · Mowing · Hedging' },
      ],
    },
  ]);
  // Taking the other version makes the wizard load again, which may still be going on when the run
  // resolves, so the state is polled instead of read once.
  await expect.poll(() => second.now).toMatchObject({ ...state, loadingData: false });
  expect(totalsIn(second)).toEqual(lines);
  // The visit's price has to follow the invoice's total, whichever version wins.
  expect(await invoice.now()).toMatchObject({ total_amount: total, job: { price: total } });
});

test('what an invoice gets by itself stands in no one’s way', async () => {
  const { invoice, first } = await openTwice({ last_sent_at: '2026-01-05T08:00:00Z' });
  // These columns change after the wizard has loaded the invoice, though nobody has edited the
  // document. If the run took them for another version, it would ask here instead of saving 60 +
  // 15 = 75.
  await invoice.change(
    `email_status = 'delivered', last_reminded_at = now(), stripe_pay_url = 'https://pay'`,
  );
  addLine(first, 'Weeding', 15);
  await act(() => first.now.runProcessing('email'));
  expect(answer).not.toHaveBeenCalled();
  expect(await invoice.now()).toMatchObject({ total_amount: 75 });
});

test('an invoice that the other phone has sent goes out again only after a yes', async () => {
  const { invoice, first, second } = await openTwice({ status: 'draft' });
  await act(() => first.now.runProcessing('email'));
  // Here the question is a plain yes or no, and `false` refuses to send again. The only mail is
  // then the one from the first phone.
  answer.mockResolvedValueOnce(false);
  await act(() => second.now.runProcessing('email'));
  expect(answer.mock.calls).toMatchObject([[{ title: t('invoiceWizard.sentMeanwhile') }]]);
  // The second wizard was opened on a draft, so it must load again to learn that the invoice is
  // now sent and offer a resend.
  await expect.poll(() => second.now).toMatchObject({ step: 'review', mode: 'resend' });
  expect(invoice.mails()).toHaveLength(1);
});

test('a second try after a lost answer is no one else’s change, and sends one mail', async () => {
  const { invoice, first } = await openTwice();
  addLine(first, 'Weeding', 15);
  // The run gets no answer to its own PATCH and returns to the review step without knowing whether
  // the change was stored. The next run must recognise that change as its own, save 60 + 15 + 5 =
  // 80 and send the single mail.
  backend.faults.next({ method: 'PATCH', path: '/rest/v1/invoices' }, 'lost-answer');
  await act(() => first.now.runProcessing('email'));
  expect(first.now.step).toBe('review');
  addLine(first, 'Edges', 5);
  await act(() => first.now.runProcessing('email'));
  expect(await invoice.now()).toMatchObject({ total_amount: 80 });
  expect(answer).not.toHaveBeenCalled();
  expect(invoice.mails()).toHaveLength(1);
});

// The added job brings the invoice to 60 + 20 = 80. If the second phone goes back, the job stays
// covered by the invoice, with no price of its own. If it saves 60 + 15 = 75 instead, the job's
// work is no longer on the invoice, so the job gets back its price of 20 and is unpaid.
test.each([
  ['stays on it when the other phone goes back', null, 80, { payment_status: 'no_invoice', price: 0 }],
  [
    'is to be invoiced again when the other phone saves over it',
    0,
    75,
    { payment_status: 'unpaid', price: 20 },
  ],
])('more work that one phone has added to an invoice %s', async (_case, choice, total, expected) => {
  // The second wizard has to be open before the job is inserted, so that it knows nothing of the
  // extra work.
  const { invoice, second } = await openTwice();
  const more = aJob({ client_id: invoice.client.id, bill_to_invoice_id: invoice.invoice.id, price: 20 });
  await backend.insert('jobs', [more]);
  // Opened through the added job, this wizard puts the work on the existing invoice, to which
  // `bill_to_invoice_id` points.
  const first = await open({ id: more.id });
  await act(() => first.now.runProcessing('email'));
  expect(await invoice.now()).toMatchObject({ total_amount: 80 });

  addLine(second, 'Weeding', 15);
  answer.mockResolvedValueOnce(choice as never);
  await act(() => second.now.runProcessing('update_only'));
  expect(await invoice.now()).toMatchObject({ total_amount: total });
  expect(await phone.read(more.id)).toMatchObject({ status: 'completed', ...expected });
});

// Saving one's own version over another first invoice takes two replies, the choice 0 and then a
// yes, whereas the other choices take one.
test.each([
  ['goes back to their own', [null], { step: 'review' }, [60, 15], 80],
  ['saves their own', [0, true], { step: 'done' }, [60, 15], 75],
  ['takes the other', [1], { step: 'review', mode: 'resend' }, [60, 20], 80],
])('of two first invoices for a visit the second phone %s', async (_case, answers, state, lines, total) => {
  const visit = await aVisitToBill(backend, {}, { email: 'ada@clients.example' });
  const { first, second } = await openBoth(visit.id);
  addLine(first, 'Hedging', 20);
  addLine(second, 'Weeding', 15);
  await act(() => first.now.runProcessing('email'));

  for (const each of answers) answer.mockResolvedValueOnce(each as never);
  await act(() => second.now.runProcessing('email'));
  // An exact count shows both that each queued reply was used and that no further question was
  // asked.
  expect(answer).toHaveBeenCalledTimes(answers.length);
  await expect.poll(() => second.now).toMatchObject({ ...state, loadingData: false });
  expect(totalsIn(second)).toEqual(lines);
  // `toMatchObject` also compares the length of an array, so this fails if the second phone has
  // created an invoice of its own beside the first.
  expect(await documentsOf(backend, visit.clients.id)).toMatchObject([{ total_amount: total }]);
  expect(await phone.read(visit.id)).toMatchObject({ price: total });
});

// The second phone never types a note, so the note from the first must survive even when the
// second phone's lines replace the other work.
test.each([
  ['has the same work on it', [], false],
  ['finds other work, and takes that', ['Hedging'], 1],
  ['saves other work', ['Hedging'], 0],
])('the note on a visit’s first invoice stays when the second phone %s', async (_case, added, choice) => {
  const visit = await aVisitToBill(backend, { notes: 'Gate code 4411' }, { email: 'ada@clients.example' });
  const { first, second } = await openBoth(visit.id);
  // With nothing in `added`, both phones hold the same lines and only the note differs.
  for (const line of added) addLine(first, line, 20);
  act(() => first.now.setInvoiceNote('Thanks, Ada!'));
  await act(() => first.now.runProcessing('email'));

  answer.mockResolvedValueOnce(choice as never);
  await act(() => second.now.runProcessing('email'));
  expect(await documentsOf(backend, visit.clients.id)).toMatchObject([{ invoice_note: 'Thanks, Ada!' }]);
});
