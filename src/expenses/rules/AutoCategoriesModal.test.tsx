/*
 * Opens the sheet on a test backend and follows the rules through listing, a deletion that fails
 * and then works, and two later openings that can't load. The faults are set just before the
 * request they are meant for, so the order of the steps matters. A table of examples covers how
 * store names are written.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { DialogProvider } from '@/app/ui/dialogs/DialogProvider';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import '../../../tests/support/screens';
import { AutoCategoriesModal } from './AutoCategoriesModal';
import { prettyVendor } from './ruleData';

const backend = freshBackend();
freshPhone(backend);
afterEach(cleanup);

const page = (visible = true) => (
  <DialogProvider>
    <AutoCategoriesModal visible={visible} onClose={() => {}} />
  </DialogProvider>
);
/**
 * Sorted, so that the result can be compared as a list.
 */
const stored = async () =>
  (await backend.regions.AU.db.query('select vendor_key from expense_rules order by 1')).rows.map(
    ({ vendor_key }) => vendor_key,
  );
const rules = { path: '/rest/v1/expense_rules' };

test('lists what is filed by itself, and stops one rule', async () => {
  const business_id = people.owner.id;
  // Aldi's category keeps it out of the list, though its rule stays stored. "gadgets" is shown
  // under its own key.
  await backend.insert('expense_rules', [
    { business_id, vendor_key: 'telstra', category: 'phone' },
    { business_id, vendor_key: 'aldi', category: 'not_business' },
    { business_id, vendor_key: 'bp', category: 'gadgets' },
  ]);
  const { rerender } = render(page());
  await screen.findByText('Telstra');
  screen.getByText('gadgets');
  expect(screen.queryByText('Aldi')).toBeNull();

  const stopBp = async () => {
    // Bp sorts first, so the button at 0 is its own. Once the dialog is open, the last "Delete" is
    // the one that confirms.
    const pressDelete = (at: number) =>
      fireEvent.click(screen.getAllByRole('button', { name: 'Delete' }).at(at)!);
    pressDelete(0);
    await screen.findByText(/^Receipts from Bp will no longer be filed as gadgets/);
    pressDelete(-1);
  };
  // The row disappears at once and comes back when the backend refuses. It must return to its
  // sorted place, before Telstra.
  backend.faults.next({ method: 'DELETE', ...rules }, { status: 500 });
  await stopBp();
  await screen.findByText('Could not delete this rule.');
  expect(screen.getAllByText(/^(Bp|Telstra)$/).map((one) => one.textContent)).toEqual(['Bp', 'Telstra']);
  await stopBp();
  // The row is gone before the backend has answered, so the wait is for the stored rules.
  await waitFor(async () => expect(await stored()).toEqual(['aldi', 'telstra']));
  expect(screen.queryByText('Bp')).toBeNull();

  // What was listed stays when the next opening can't load it.
  rerender(page(false));
  backend.faults.next(rules, { status: 500 });
  rerender(page());
  await screen.findByText('Could not load auto-categories.');
  await screen.findByText('Telstra');

  rerender(page(false));
  const body = { code: 'PGRST205', message: "Could not find the table 'public.expense_rules'" };
  // A missing table isn't shown as a failed load: the old rules go and a text of its own appears.
  backend.faults.next(rules, { status: 404, body });
  rerender(page());
  await screen.findByText(/^Auto-categories aren't ready on your account yet/);
});

// Capitals come only at the start and after a space or "&". A letter after a hyphen stays small,
// and so does "é", which is outside a-z.
test.each([
  ['GREENLINE MOWERS', 'Greenline Mowers'],
  ['b&q', 'B&Q'],
  ['mitre-10 o’neil', 'Mitre-10 O’neil'],
  ['élan vital', 'élan Vital'],
])('the store %s is shown as %s', (key, shown) => {
  expect(prettyVendor(key)).toBe(shown);
});
