import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { anExpense } from '../../../tests/support/records.ts';
import '../../../tests/support/screens.ts';
import { findAndPress, isOff, press } from '../../../tests/support/taps.ts';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { savePhotoToGallery } from '@/jobs/photos/gallery';
import { chooseJobPhoto, takeJobPhoto } from '@/jobs/photos/pickers';
import { pictures } from '@/platform/pictures';
import { pendingExpenseReviewActions, queueExpenseReviewAction } from '../reviewQueue';
import type { Expense } from '../types';
import { AddExpenseModal } from './AddExpenseModal';

vi.mock('@/jobs/photos/pickers', () => ({ takeJobPhoto: vi.fn(), chooseJobPhoto: vi.fn() }));
vi.mock('@/jobs/photos/gallery', () => ({ savePhotoToGallery: vi.fn() }));

const backend = freshBackend();
freshPhone(backend);
const { owner } = people;
const READING = { path: '/functions/v1/extract-receipt' };
const SAVES = { method: 'POST', path: '/rest/v1/expenses' };

const sql = (text: string, ...values: unknown[]) => backend.regions.AU.db.query(text, values);
const stored = async () => (await sql('select * from expenses order by created_at')).rows;
const register = (isRegistered: boolean) =>
  sql('update profiles set is_gst_registered = $1 where id = $2', isRegistered, owner.id);

const dialogs = vi.fn<DialogHost>();
const calls = { onClose: vi.fn(), onSuccess: vi.fn(), onChanged: vi.fn() };

beforeEach(async () => {
  vi.clearAllMocks();
  dialogs.mockResolvedValue(true);
  vi.spyOn(pictures, 'toJpeg').mockImplementation(async (uri) => uri); // the test's browser draws nothing
  __registerDialogHost(dialogs);
  await sql('truncate expenses, expense_rules');
  await register(true);
});
afterEach(cleanup);

function open(expenseToEdit: Expense | null = null) {
  const modal = (visible: boolean, expense = expenseToEdit) => (
    <AddExpenseModal visible={visible} expenseToEdit={expense} {...calls} />
  );
  const { rerender } = render(modal(true));
  return { show: (visible: boolean, expense?: Expense | null) => rerender(modal(visible, expense)) };
}

const type = async (label: string, value: string) =>
  fireEvent.change(await screen.findByLabelText(label), { target: { value } });

const photo = () => URL.createObjectURL(new Blob([Buffer.from('\x89PNG\r\n\x1a\n receipt', 'latin1')]));
const readAs = (extraction: object) =>
  backend.faults.next(READING, { status: 200, body: { success: true, extraction } });

const toCategories = async () => {
  await findAndPress('Next');
  await findAndPress('Next');
};

test('fills the form from a photo, and saves once although the first answer gets lost', async () => {
  vi.mocked(chooseJobPhoto).mockResolvedValue(photo());
  readAs({
    description: ' Trimmer ',
    vendor: 'Greenline',
    amount: 110,
    date: '2025-02-30',
    tax_included: true,
    tax_amount: 10, // the tax in 110, which the user corrects below
    category: 'equipment',
  });
  open();
  await findAndPress(/^Choose from Gallery/);
  await screen.findByDisplayValue('Trimmer');
  screen.getByDisplayValue('Greenline');
  await findAndPress('Next');
  await type('How much?', '1,212,50');
  press('Next');
  const [first] = await screen.findAllByRole('button', { name: /Suggested/ });
  expect(first!.textContent).toMatch(/^\W*Equipment & tools/);
  fireEvent.click(first!);
  await findAndPress('Next');

  backend.faults.next(SAVES, 'lost-answer');
  await findAndPress('Today — Save');
  await waitFor(() => expect(dialogs).toHaveBeenCalledWith(expect.objectContaining({ title: 'Error' })));
  await findAndPress('Today — Save');
  await screen.findByText('Receipt attached! Your records are all in one place.');
  expect(await stored()).toEqual([
    expect.objectContaining({
      description: 'Trimmer',
      vendor: 'Greenline',
      amount: '1212.50',
      category: 'equipment',
      category_source: 'user',
      source: 'camera',
      gst_included: true,
      gst_code: 'gst',
      gst_amount: null,
      is_capital: true,
      receipt_url: expect.stringMatching(/\.png$/),
    }),
  ]);
  expect(calls.onSuccess).not.toHaveBeenCalled();
  press('Done');
  expect(calls.onSuccess).toHaveBeenCalledBefore(calls.onClose);
});

test.each([
  ['its own rule before the receipt', 'Greenline', 'equipment', /^\W*Repairs/],
  ['the receipt before what most file there', 'Bunnings', 'equipment', /^\W*Equipment & tools/],
  ['what most file there', 'Bunnings', 'not_business', /^\W*Supplies/],
])('a business is suggested %s', async (_case, vendor, category, expected) => {
  await backend.insert('expense_rules', [
    { business_id: owner.id, vendor_key: 'greenline', category: 'repairs' },
  ]);
  vi.mocked(chooseJobPhoto).mockResolvedValue(photo());
  readAs({ description: 'Blade', vendor, amount: 20, category });
  open();
  await findAndPress(/^Choose from Gallery/);
  await screen.findByDisplayValue('Blade');
  await toCategories();
  await waitFor(() =>
    expect(screen.getByRole('button', { name: /Suggested/ }).textContent).toMatch(expected),
  );
  expect(screen.getAllByRole('button', { pressed: false })[0]!.textContent).toMatch(expected);
});

test.each([
  ['no tax', { tax_included: false }, /^\W*Repairs/, { gst_code: 'gst_free', gst_included: false }],
  ['no tax on wages', { tax_included: false }, /^\W*Wages/, { gst_code: 'excluded', gst_included: false }],
  [
    'less tax than usual',
    { tax_included: true, tax_amount: 50 },
    /^\W*Business insurance/,
    { gst_amount: '50.00' },
  ],
  ['nothing of tax', {}, /^\W*Bank/, { gst_code: 'input_taxed', gst_included: false }],
])('a receipt that shows %s is saved so', async (_case, read, category, expected) => {
  vi.mocked(chooseJobPhoto).mockResolvedValue(photo());
  readAs({ description: 'Blade', amount: 599.5, ...read });
  open();
  await findAndPress(/^Choose from Gallery/);
  await screen.findByDisplayValue('Blade');
  await findAndPress('Next');
  await screen.findByDisplayValue('599.50');
  await findAndPress('Next');
  await findAndPress(category);
  await findAndPress('Next');
  await findAndPress('Today — Save');
  await screen.findByText('Expense Saved!');
  expect(await stored()).toMatchObject([expected]);
});

test('a business that is not registered is not asked for tax', async () => {
  await register(false);
  vi.mocked(chooseJobPhoto).mockResolvedValue(photo());
  readAs({ description: 'Blade', amount: 20, tax_included: true });
  open();
  await findAndPress(/^Choose from Gallery/);
  await screen.findByDisplayValue('Blade');
  await toCategories();
  await findAndPress('Skip for now');
  await findAndPress('Today — Save');
  await screen.findByText('Expense Saved!');
  expect(await stored()).toMatchObject([
    { amount: '20.00', gst_included: false, gst_code: null, category: null, category_source: 'user' },
  ]);
});

test('without tax settings it asks in general words', async () => {
  backend.faults.next({ path: '/rest/v1/profiles' }, { status: 500 }, { times: Infinity });
  open();
  await findAndPress(/^No receipt/);
  await type('Describe the expense', 'Mulch');
  press('Next');
  await type('How much?', '33');
  press('Next');
  await findAndPress(/^\W*Equipment & tools/);
  await findAndPress(/^\W*Include tax/);
  await findAndPress('Today — Save');
  await screen.findByText('Keep your receipts — snap a photo next time to auto-fill the details.');
  expect(await stored()).toMatchObject([
    { gst_code: 'gst', gst_included: true, gst_amount: null, is_capital: false, source: 'manual' },
  ]);
});

async function openStored(fields: Partial<Expense>) {
  const expense = anExpense({ date_incurred: '2025-01-06', ...fields });
  await backend.insert('expenses', [expense]);
  return { expense, ...open(expense) };
}

test('changing a held receipt counts it only with the user’s consent, and its newest category stays', async () => {
  const { expense } = await openStored({ needs_review: true, source: 'email', receipt_url: 'a/mail/1.pdf' });
  await queueExpenseReviewAction({
    expenseId: expense.id,
    businessId: owner.id,
    kind: 'category',
    category: 'phone',
  });
  await toCategories();
  await findAndPress(/^\W*Repairs/);
  await findAndPress('Next');
  dialogs.mockResolvedValueOnce(false);
  await findAndPress('Save');
  await waitFor(() => expect(isOff('Save')).toBe(false));
  expect(await stored()).toMatchObject([{ needs_review: true, category: 'fuel_equipment' }]);

  await findAndPress('Save');
  await screen.findByText('Expense Saved!');
  expect(await stored()).toMatchObject([
    {
      needs_review: false,
      category: 'repairs',
      source: 'email',
      receipt_url: 'a/mail/1.pdf',
      gst_amount: '6.00',
    },
  ]);
  expect(await pendingExpenseReviewActions(owner.id, owner.id)).toEqual([]);
});

test('a mailed receipt keeps the tax that the user confirms, though its new category usually has none', async () => {
  await openStored({ source: 'email', gst_code: null, gst_amount: null });
  await toCategories();
  await findAndPress(/^\W*Licences/);
  await findAndPress('Next');
  await findAndPress('Save');
  await screen.findByText('Expense Saved!');
  expect(await stored()).toMatchObject([{ category: 'licences', gst_code: 'gst', gst_included: true }]);
});

test('a change without a new category leaves it as filed, and "Add Another" adds a new expense', async () => {
  await openStored({ category: 'phone', category_source: 'rule' });
  await type('Describe the expense', 'Phone plan');
  await toCategories();
  press('Skip for now');
  await findAndPress('Next');
  await findAndPress('Save');
  await findAndPress('Add Another');

  await screen.findByText('Log Expense');
  await findAndPress(/^No receipt/);
  await type('Describe the expense', 'Mulch');
  press('Next');
  await type('How much?', '33');
  press('Next');
  press('Skip for now');
  await findAndPress('Next');
  await findAndPress('Today — Save');
  await screen.findByText('Expense Saved!');
  expect(await stored()).toMatchObject([
    { description: 'Phone plan', category: 'phone', category_source: 'rule' },
    { description: 'Mulch', amount: '33.00', category: null },
  ]);
});

test('a phone whose list is older changes only the description of an expense', async () => {
  const { expense } = await openStored({ amount: 880, gst_amount: 80, receipt_url: null });
  await sql(
    "update expenses set amount = 88, gst_amount = 8, receipt_url = 'a/1.jpg' where id = $1",
    expense.id,
  );
  await type('Describe the expense', 'Blades');
  await toCategories();
  press('Skip for now');
  await findAndPress('Next');
  await findAndPress('Save');
  await screen.findByText('Receipt attached! Your records are all in one place.');
  expect(await stored()).toMatchObject([
    { description: 'Blades', amount: '88.00', gst_amount: '8.00', receipt_url: 'a/1.jpg' },
  ]);
});

test('a price that was corrected meanwhile is replaced only if the user says so', async () => {
  const { expense } = await openStored({ amount: 880, gst_amount: null });
  await sql('update expenses set amount = 88, gst_amount = 7 where id = $1', expense.id);
  await findAndPress('Next');
  await type('How much?', '808');
  press('Next');
  press('Skip for now');
  await findAndPress('Next');
  dialogs.mockResolvedValueOnce(null).mockResolvedValueOnce(0);
  await findAndPress('Save');
  await waitFor(() => expect(isOff('Save')).toBe(false));
  expect(dialogs).toHaveBeenCalledWith(
    expect.objectContaining({
      items: [
        { label: 'Save mine: $808.00 · GST included' },
        { label: 'Keep what is saved: $88.00 · GST $7.00' },
      ],
    }),
  );
  expect(await stored()).toMatchObject([{ amount: '88.00' }]);
  await findAndPress('Save');
  await screen.findByText('Expense Saved!');
  expect(await stored()).toMatchObject([{ amount: '808.00', gst_amount: null }]);
});

test.each([
  ['camera', 'Take Photo', takeJobPhoto, 1],
  ['gallery', 'Choose from Gallery', chooseJobPhoto, 0],
])('a receipt of the %s that can’t be uploaded stays on the phone', async (_case, name, source, copies) => {
  vi.mocked(savePhotoToGallery).mockResolvedValue('saved');
  vi.mocked(source).mockResolvedValue(photo());
  readAs({ description: 'Blade', amount: 20 });
  backend.faults.next({ path: /expense-receipts/ }, 'cut', { times: 2 });
  backend.faults.next(SAVES, 'cut');
  open();
  await findAndPress(new RegExp(`^${name}`));
  await screen.findByDisplayValue('Blade');
  await toCategories();
  press('Skip for now');
  await findAndPress('Next');
  await findAndPress('Today — Save');
  const message = expect.stringMatching(
    copies ? /The photo that you took is in your gallery\.$/ : /signal\.$/,
  );
  await waitFor(() =>
    expect(dialogs).toHaveBeenCalledWith(expect.objectContaining({ title: 'Error', message })),
  );
  await findAndPress('Today — Save');
  await screen.findByText(/^Keep your receipts/);
  expect(dialogs).toHaveBeenCalledWith(expect.objectContaining({ title: 'Saved Without Receipt' }));
  expect(savePhotoToGallery).toHaveBeenCalledTimes(copies);
  expect(await stored()).toMatchObject([{ receipt_url: null, source: 'camera' }]);
});

test('what comes late for a closed form stays out of the next, but a late save is reported', async () => {
  vi.mocked(chooseJobPhoto).mockResolvedValue(photo());
  const reading = backend.faults.next(READING, 'stall');
  const { show } = open();
  await findAndPress(/^Choose from Gallery/);
  await waitFor(() => expect(backend.faults.requests(READING)).toHaveLength(1));
  press('Close');
  show(false);
  const expense = anExpense();
  await backend.insert('expenses', [expense]);
  show(true, expense);
  await act(async () => reading.release());
  await screen.findByDisplayValue('Mower fuel');

  await toCategories();
  press('Skip for now');
  await findAndPress('Next');
  const saving = backend.faults.next({ method: 'PATCH', path: '/rest/v1/expenses' }, 'stall');
  await findAndPress('Save');
  press('Close');
  show(false);
  expect(calls.onSuccess).not.toHaveBeenCalled();
  saving.release();
  await waitFor(() => expect(calls.onSuccess).toHaveBeenCalledOnce());
});
