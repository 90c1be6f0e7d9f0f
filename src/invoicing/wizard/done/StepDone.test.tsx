/*
 * Runs the done step against a test backend and a test phone, and checks what it offers after an
 * invoice, a quote-free draft or a charge. Most tests put rows in the backend, render the step
 * through open, press buttons by their label, and then look at the text, the stored rows or the
 * callback spies. Some also call the data functions directly, for cases that need no screen. Rows
 * stay in the backend between tests, so the reminder tests void the earlier invoices before they
 * count new ones.
 */
import { act, cleanup, render, screen, waitFor } from '@testing-library/react';
import { Temporal } from 'temporal-polyfill';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getBusinessToday, resolveBusinessTz } from '@/core/businessDay';
import { __registerDialogHost } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { copyText } from '@/platform/clipboard';
import { links } from '@/platform/links';
import { storage } from '@/platform/storage';
import type { Row } from '../../../../local/rows.ts';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { setBusiness, withCardAccount } from '../../../../tests/support/cards.ts';
import { freshPhone } from '../../../../tests/support/freshPhone.ts';
import { people } from '../../../../tests/support/people.ts';
import { aClient, aJob, anInvoice } from '../../../../tests/support/records.ts';
import { findAndPress, press } from '../../../../tests/support/taps.ts';
import { fetchRemindersIfFirst, fetchFutureVisit } from './doneData';
import { StepDone, type StepDoneProps } from './StepDone';

// Replaces the clipboard, so that a test can decide whether a copy succeeds.
vi.mock('@/platform/clipboard', () => ({ copyText: vi.fn() }));

const backend = freshBackend();
const phone = freshPhone(backend);
withCardAccount(backend);

/**
 * Must match the key that ReminderNotice builds. The owner's id serves as the business id.
 */
const SHOWN_KEY = `tavrel_first_invoice_reminders_shown:${people.owner.id}`;
const CHARGED = { paymentStatus: 'succeeded' } as const;
/**
 * A date counted from the business's today, so the tests don't depend on the calendar: day(-2) is
 * the day before yesterday.
 */
const day = (ahead: number) => Temporal.PlainDate.from(getBusinessToday()).add({ days: ahead });

// Turns reminders back on each time, because the first test switches them off for the business.
beforeEach(() => setBusiness(backend, { reminder_enabled: true }));
afterEach(cleanup);

/**
 * Renders the step for a sent invoice and returns the callback spies. The given props come last,
 * so they can replace any default.
 */
function open(props: Partial<StepDoneProps>) {
  const actions = {
    onDone: vi.fn(),
    onInvoiceSent: vi.fn(),
    onRebook: vi.fn(),
    onReschedule: vi.fn(),
    onRemindersSettings: vi.fn(),
  };
  render(<StepDone message="Invoice Sent!" isDraft={false} isQuote={false} {...actions} {...props} />);
  return actions;
}

/**
 * Saves a job through the phone and adds the client in the shape that activeJob has. Without other
 * fields it is a mowing visit for today.
 */
async function visit(fields: Partial<Row<'jobs'>> = {}) {
  const job = await phone.job({ scheduled_date: getBusinessToday(), service_type: 'Mowing', ...fields });
  return { ...job, clients: { id: job.client_id!, name: 'Ada' } };
}

/**
 * Only the first test inserts this client. The later reminder tests use the same row, so they
 * depend on that test having run.
 */
const reachable = aClient({ email: 'ada@clients.example' });

test('the first invoice tells of the reminders, which can be turned off; later ones do not', async () => {
  const client_id = reachable.id;
  const first = anInvoice({ client_id });
  await backend.insert('clients', [reachable]);
  // The draft and the quote belong to the same client, and must not stop the first invoice from
  // counting as the first.
  await backend.insert('invoices', [
    first,
    anInvoice({ client_id, status: 'draft' }),
    anInvoice({ client_id, type: 'quote' }),
  ]);

  // Asks the data function directly, which doesn't set the shown flag. The screen below can
  // therefore still show the notice.
  await setBusiness(backend, { stripe_onboarded: false });
  expect(await fetchRemindersIfFirst(people.owner.id, first.id)).toBe('blocked');
  await setBusiness(backend, { stripe_onboarded: true });

  open({ invoiceId: first.id });
  const days = await screen.findAllByText(/^day \d/);
  expect(days.map((line) => line.textContent)).toEqual([
    'day 3: still active',
    'day 7: due today',
    'day 10: overdue',
  ]);
  // The flag is written without being awaited by the loader, so it may arrive after the lines are
  // on screen.
  await waitFor(async () => expect(await storage.get(SHOWN_KEY)).toBe('1'));

  // Stands in for the dialog and answers every confirmation with yes.
  __registerDialogHost(async () => true);
  press('Turn off');
  await screen.findByText('Automatic invoice reminders are off.');
  expect(await fetchRemindersIfFirst(people.owner.id, first.id)).toBeNull();

  // With reminders on again, the null for the second invoice comes from there being two reminded
  // invoices, not from the setting.
  await setBusiness(backend, { reminder_enabled: true });
  const second = anInvoice({ client_id });
  await backend.insert('invoices', [second]);
  expect(await fetchRemindersIfFirst(people.owner.id, second.id)).toBeNull();
});

test.each([
  ['has no e-mail address', { email: ' ' }, false],
  ['is not to be reminded', { email: 'ada@clients.example', reminders_enabled: false }, false],
  ['has an address for invoices only', { invoice_email: 'bills@clients.example' }, true],
])(
  'a first client who %s is told of, or else the next one who gets reminders',
  async (_case, fields, isTold) => {
    // Voided invoices don't count, so the next one inserted is the first again.
    await backend.regions.AU.db.query(`update invoices set status = 'void'`);
    const client = aClient(fields);
    const invoices = [client, reachable].map(({ id }) => anInvoice({ client_id: id }));
    await backend.insert('clients', [client]);
    const told = [];
    // Each invoice is asked about right after it is inserted, before the next exists. With a blank
    // e-mail address the answers are false, then true: the first client's invoice is never
    // counted. With an address for invoices the first is told, and the second then finds two.
    for (const invoice of invoices) {
      await backend.insert('invoices', [invoice]);
      told.push((await fetchRemindersIfFirst(people.owner.id, invoice.id)) !== null);
    }
    expect(told).toEqual([isTold, !isTold]);
  },
);

test('an office member learns that only the owner can turn the reminders off', async () => {
  await phone.signIn('office');
  await backend.regions.AU.db.query(`update invoices set status = 'void'`);
  const first = anInvoice({ client_id: reachable.id });
  await backend.insert('invoices', [first]);
  open({ invoiceId: first.id });
  await findAndPress('Turn off');
  await screen.findByText(t('settings.adminOnlyBody'));
});

// Both visits were due two days ago. Without a completed_at the expected time is 17:00 on that
// day; with one, its 09:45 is kept.
test.each([
  ['at the end of that day', '17:00', false],
  ['as of when its timer was stopped', '09:45', true],
])(
  'a charged visit of an earlier day is completed %s, before rebooking is offered',
  async (_when, end, isTimed) => {
    // Built in the business's time zone, since the end of the working day is a local time.
    const ended = day(-2).toZonedDateTime({ timeZone: resolveBusinessTz(), plainTime: end });
    const completed_at = isTimed ? ended.toInstant().toString() : null;
    const job = await visit({ scheduled_date: day(-2).toString(), completed_at });
    const { onInvoiceSent } = open({ activeJob: job, chargeResult: CHARGED });
    // The completion question is still open, and holds the rebooking offer back.
    expect(screen.queryByText('Book Ada in again?')).toBeNull();
    press('Yes, Complete');

    await screen.findByText('Job marked complete');
    const { status, completed_at: doneAt } = await phone.read(job.id);
    // Compares instants and not strings, because the same moment can be written in more than one
    // way.
    expect([status, Date.parse(doneAt!)]).toEqual(['completed', ended.epochMilliseconds]);
    expect(onInvoiceSent).toHaveBeenCalledOnce();
    await screen.findByText('Book Ada in again?');
  },
);

test.each([
  [false, 1],
  [true, 0],
])('booking a client again is offered unless they are archived: %j', async (archived, offers) => {
  // A completed visit raises no completion question, so only the archived flag decides whether the
  // offer appears.
  const { clients, ...job } = await visit({ status: 'completed' });
  open({ activeJob: { ...job, clients: { ...clients, archived } } });
  // Repeats the screen's own read, to wait until that has ended.
  await act(() => fetchFutureVisit(clients.id, job.id));
  await waitFor(() => expect(screen.queryAllByText('Book Ada in again?')).toHaveLength(offers));
});

test('a visit that was charged ahead of its day is still to be done', async () => {
  open({ activeJob: await visit({ scheduled_date: day(1).toString() }), chargeResult: CHARGED });
  expect(screen.queryByText('Yes, Complete')).toBeNull();
});

// The job is never inserted, so the update matches no row and completeChargedJob throws. The
// question must stay on screen after the error.
test('a visit that has gone is not called complete', async () => {
  open({ activeJob: aJob(), chargeResult: CHARGED });
  press('Yes, Complete');
  await screen.findByText('Could not complete job');
  screen.getByText('Mark this job as completed?');
});

test('a charged invoice without a visit has nothing to complete, and finds the next visit of its service', async () => {
  const { clients, id } = await visit({ scheduled_date: day(9).toString() });
  // The hedging visit is sooner, on day 2 against day 9, so taking simply the earliest visit would
  // fail this test. The hint is in lower case and must still match "Mowing".
  await backend.insert('jobs', [
    aJob({ client_id: clients.id, service_type: 'Hedging', scheduled_date: day(2).toString() }),
  ]);
  const { onReschedule } = open({
    activeJob: { id: 'standalone-inv-new', _isStandaloneInvoice: true, status: 'pending', clients },
    serviceHint: 'mowing',
    chargeResult: CHARGED,
  });
  await findAndPress('Reschedule');
  expect(onReschedule).toHaveBeenCalledWith(id);
});

test('the next visit is looked for where the work was done', async () => {
  const { clients, id: atHome } = await visit({ scheduled_date: day(9).toString() });
  const shop = { id: crypto.randomUUID(), client_id: clients.id, address_text: '5 Shop Street' };
  await backend.insert('client_properties', [{ ...shop, user_id: people.owner.id }]);
  const work = { client_id: clients.id, service_type: 'Mowing', property_id: shop.id };
  // The billed visit is today and the next one at the shop in ten days, a day after the visit at
  // home. The address must therefore outweigh the earlier date.
  const [billed, atShop] = [0, 10].map((ahead) => aJob({ ...work, scheduled_date: day(ahead).toString() }));
  await backend.insert('jobs', [billed!, atShop!]);

  const nextAt = async (propertyId?: string | null) =>
    (await fetchFutureVisit(clients.id, billed!.id, 'Mowing', propertyId)).nextVisit?.id;
  // Null asks for the client's own address and undefined for any address. Both give the visit at
  // home, the second because day 9 comes before day 10.
  expect([await nextAt(null), await nextAt()]).toEqual([atHome, atHome]);
  const { onReschedule } = open({ activeJob: { ...billed!, clients } });
  await findAndPress('Reschedule');
  expect(onReschedule).toHaveBeenCalledWith(atShop!.id);
});

test('a draft links to its PDF, and what the system refuses is not called done', async () => {
  const openLink = vi.spyOn(links, 'open').mockRejectedValue(new Error('blocked'));
  // The first copy is refused and later ones succeed, so pressing the same button twice shows both
  // outcomes.
  vi.mocked(copyText).mockRejectedValueOnce(new Error('denied')).mockResolvedValue();
  open({ isDraft: true, viewUrl: 'https://site.example/invoice?t=1', pdfUrl: 'https://api.example/pdf' });

  press('View Invoice');
  await screen.findByText('Could not open invoice link');
  // Both addresses are given, and the draft must open the PDF.
  expect(openLink).toHaveBeenCalledWith('https://api.example/pdf');
  press('Copy Invoice Link');
  await screen.findByText('Could not copy the link');
  press('Copy Invoice Link');
  await screen.findByText('Link Copied!');
});
