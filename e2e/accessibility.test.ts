import axe from 'axe-core';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { rainyWeekBusiness } from './support/rainyWeekBusiness.ts';
import { addBookingClients } from './support/bookingClients.ts';
import { addClient, fromMenu, openClient, rows, showSeasons } from './support/clientList.ts';
import { seasonalBusiness } from './support/seasonalBusiness.ts';
import { freshDemo } from './support/demo.ts';
import { paymentsBusiness } from './support/paymentsBusiness.ts';
import { button, sees, sheet, untilSheetsSettled } from './support/fingers.ts';
import { card, jobAction, planTheDay } from './support/home.ts';
import { finish, invoiceWizard, sendButton } from './support/invoiceWizard.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness } from './support/usualBusiness.ts';
import { pickClient, pickCrew, pickDay, tapNewJob, tap, wizard } from './support/wizard.ts';

const demo = freshDemo();

const RULES = [
  'aria-allowed-attr',
  'aria-dialog-name',
  'button-name',
  'color-contrast',
  'label-content-name-mismatch',
  'nested-interactive',
];

/** Checks the screen for users of screen readers and voice control, and for use in the sun. */
async function expectAccessible(
  phone: Phone,
  screen: string,
  part: { include?: string; exclude?: string } = { include: 'html' },
): Promise<void> {
  await untilSheetsSettled(phone);
  await phone.evaluate(axe.source);
  const faults = await phone.evaluate(
    async ({ runOnly, context }) => {
      const { violations } = await (window as unknown as { axe: typeof axe }).axe.run(
        context as axe.ElementContext,
        {
          runOnly,
          elementRef: true,
        },
      );
      const wordsOf = (text: string | null): string[] => text?.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
      // This rule joins a button's lines without a space ("Abe21 Bay St"). So its findings are checked again, word by
      // word. A short form such as "Dec" is enough.
      const saysAll = ({ innerText, ariaLabel }: HTMLElement) =>
        wordsOf(innerText).every((word) => wordsOf(ariaLabel).some((said) => said.startsWith(word)));
      return violations.flatMap(({ id, nodes }) =>
        nodes
          .map((node) => node.element!)
          .filter((element) => id !== 'label-content-name-mismatch' || !saysAll(element))
          .map((element) => `${id}: "${element.ariaLabel}" shows "${element.innerText.slice(0, 80)}"`),
      );
    },
    { runOnly: RULES, context: part },
  );
  expect.soft(faults, screen).toEqual([]);
}

/** The texts that are cut off with "…". */
const cutTexts = (phone: Phone, text: RegExp) =>
  phone
    .getByText(text)
    .filter({ visible: true })
    .evaluateAll((all) =>
      all.filter((one) => one.scrollWidth > one.clientWidth).map((one) => one.textContent),
    );

test('the main screens and the wizard can be used without seeing them', async () => {
  const sam = await usualBusiness(demo);
  await addBookingClients(sam);
  const phone = await sam.phoneOf('Sam');
  await card(phone, 'Nora').waitFor();
  await expectAccessible(phone, 'home');

  await tapNewJob(phone);
  await button(wizard(phone), /^Abe,/).waitFor();
  await expectAccessible(phone, 'client step');
  await pickClient(phone, 'Uma');
  await button(wizard(phone), 'Next').waitFor();
  await expectAccessible(phone, 'service step, with nothing chosen');
  await tap(phone, 'Hedging');
  await expectAccessible(phone, 'service step');
  await tap(phone, 'Next');
  await button(wizard(phone), /^Sam,/).waitFor();
  await expectAccessible(phone, 'crew step');
  await pickCrew(phone);
  await pickDay(phone, sam.days.date(1));
  await expectAccessible(phone, 'date step');
  await tap(phone, 'Next');
  await sees(wizard(phone), 'Pick a Slot');
  await button(wizard(phone), 'Confirm Booking').tap({ trial: true });
  await expectAccessible(phone, 'time step');
  await phone.reload();

  await fromMenu(phone, 'Calendar');
  await button(phone, /^Nora, ~/)
    .first()
    .waitFor();
  await expectAccessible(phone, 'calendar');
  await button(phone, /Choose date$/).tap();
  await expectAccessible(phone, 'date picker', { include: '[role=dialog]' });
  await button(sheet(phone), 'Cancel').tap();
  await fromMenu(phone, 'Team');
  await button(phone, /^Tom/).tap();
  await expectAccessible(phone, 'a member of the team');
  await button(sheet(phone), /^Change colour/).tap();
  await expectAccessible(phone, 'colours');
  await button(sheet(phone), 'Close').tap();
  await sam.add('expenses', [
    { user_id: sam.ids.Sam, description: 'Blades', date_incurred: sam.days.date(0), needs_review: true },
  ]);
  await fromMenu(phone, 'Expenses');
  await sees(phone, 'Blades');
  await expectAccessible(phone, 'expenses');
  await fromMenu(phone, 'Mileage');
  await button(phone, /^Day total/).waitFor();
  await expectAccessible(phone, 'mileage');
  await button(phone, 'Back').tap();
  await fromMenu(phone, /^Invoices/);
  await sees(phone, 'Owed (2)');
  await expectAccessible(phone, 'invoices');
  await fromMenu(phone, /^Quotes/);
  await button(phone, 'Schedule').waitFor();
  await expectAccessible(phone, 'quotes');
  await button(phone, /Fence wash/).tap();
  await expectAccessible(phone, 'a quote’s actions');
  await button(phone, 'Cancel').tap();
  await fromMenu(phone, 'Clients');
  await rows(phone).first().waitFor();
  await expectAccessible(phone, 'clients');
  await addClient(phone, 'Type in the details');
  await button(sheet(phone), 'Save').waitFor();
  await expectAccessible(phone, 'client form', { include: '[role=dialog]' });
  await button(sheet(phone), 'Cancel').tap();
  await button(phone, 'Change frequency').tap();
  await sees(phone, '0 selected');
  await expectAccessible(phone, 'change frequency');
  await button(sheet(phone), 'Close').tap();

  await showSeasons(phone);
  await button(phone, 'Book first visit').waitFor();
  await expectAccessible(phone, 'seasons');
  await button(phone, /^Gus,/).tap();
  await expectAccessible(phone, 'a season', { include: '[role=dialog]' });
  await button(sheet(phone), 'Close').tap();
  await button(phone, 'All').tap();

  await openClient(phone, 'Rae');
  await button(phone, /Quote #1201/).waitFor();
  await expectAccessible(phone, 'client page');
  await button(phone, /Quote #1201/).tap();
  await expectAccessible(phone, 'quote sheet');
  await button(phone, 'Cancel').tap();
  await button(phone, /^NOTES/).tap();
  await expectAccessible(phone, 'notes');
  await button(phone, 'Cancel').tap();
  await button(phone, 'Back').tap();

  await openClient(phone, 'Fay');
  await button(phone, 'Email Client').tap();
  await expectAccessible(phone, 'composer', { include: '[role=dialog]' });
  await button(sheet(phone), 'Close').tap();
  await phone.getByRole('tab', { name: 'Invoices' }).tap();
  await button(phone, /^OUTSTANDING/).waitFor();
  await expectAccessible(phone, 'client’s invoices');
});

test('a day can be closed without seeing it', async () => {
  const phone = await (await seasonalBusiness(demo)).phoneOf('Dana');
  await button(phone, 'CLOSE DAY').tap();
  await phone.getByTestId('eod-row-pending').tap();
  await sees(phone, 'Margin: $115');
  await expectAccessible(phone, 'end of day');
  await button(sheet(phone), 'Review team day').tap();
  await sees(phone, 'DAILY ALERTS (3)');
  await expectAccessible(phone, 'the team’s day');
  await button(phone.getByTestId('eod-team-details'), 'Back').tap();
  await phone.getByTestId('eod-row-unbilled').tap();
  await button(sheet(phone), /^Send \d/).waitFor();
  await expectAccessible(phone, 'bulk review');
});

test('a contract can be written without seeing it', async () => {
  const phone = await (await seasonalBusiness(demo)).phoneOf('Dana');
  await openClient(phone, 'Gil');
  await button(phone, 'New contract').tap();
  await expectAccessible(phone, 'ways to write a contract', { include: '[role=dialog]' });
  await button(sheet(phone), /^Use the Tavrel template/).tap();
  await phone.getByRole('checkbox', { name: /^Link to/ }).tap();
  await button(sheet(phone), /^Starts/).tap();
  await expectAccessible(phone, 'terms', { include: '[role=dialog]' });
  await button(sheet(phone), 'Review').tap();
  await expectAccessible(phone, 'contract', { include: '[role=dialog]' });
  await button(sheet(phone), 'Save as draft').tap();
  await button(phone, /^Service agreement: Mowing, Draft/).waitFor();
  await expectAccessible(phone, 'list of contracts');
});

test('an invoice can be written and sent without seeing it', async () => {
  const sam = await usualBusiness(demo);
  const phone = await sam.phoneOf('Sam');
  await button(card(phone, 'Lee'), 'Invoice').tap();
  await phone.getByRole('radio', { name: /^No, I don’t charge/ }).tap();
  await expectAccessible(phone, 'tax details');
  await button(invoiceWizard(phone), 'Save and continue').tap();

  await sendButton(phone).waitFor();
  // Rows that fold show "Add" or "View", but say "expanded" or "collapsed".
  await expectAccessible(phone, 'review', { exclude: '[aria-expanded]' });
  await button(invoiceWizard(phone), 'Change how this is sent').tap();
  await phone.getByRole('radio', { name: /^Email(?! \+)/ }).tap();
  await expectAccessible(phone, 'channels', { include: '[role=dialog]' });
  await button(sheet(phone), /^SEND INVOICE/).tap();
  await button(phone, 'Continue').tap();
  await sees(phone, 'Book Lee in again?');
  await expectAccessible(phone, 'done');
  await finish(phone, 'Invoice Sent!');
});

test('a day’s jobs can be moved and assigned without seeing them', async () => {
  const bea = await rainyWeekBusiness(demo);
  const phone = await bea.phone();
  await card(phone, 'Ada').waitFor();
  const next = () => button(sheet(phone), 'Next').tap();
  const dialog = { include: '[role=dialog]' };

  await planTheDay(phone, /^Bulk reschedule/);
  await sees(phone, 'Which jobs?');
  await expectAccessible(phone, 'jobs to move', dialog);
  await next();
  await button(sheet(phone), /^Pick a day/).tap();
  await button(sheet(phone), /, Today$/).tap();
  await sees(phone, 'Pick a different day to move these jobs to.');
  await expectAccessible(phone, 'day to move to', dialog);
  await button(sheet(phone), /push the rest along/).tap();
  await button(sheet(phone), 'Show list').tap();
  await expectAccessible(phone, 'what moves', dialog);
  await button(sheet(phone), /^Move \d+ jobs/).tap();
  await sees(phone, 'Result');
  await expectAccessible(phone, 'what has moved', dialog);
  await button(sheet(phone), 'Undo').tap();
  await card(phone, 'Ada').waitFor();

  await planTheDay(phone, 'Assign jobs');
  await button(sheet(phone), 'Select all').tap();
  await expectAccessible(phone, 'jobs to assign', dialog);
  await next();
  await phone.getByRole('radio', { name: /^Give them to someone/ }).tap();
  await expectAccessible(phone, 'who gets them', dialog);
  await phone.getByRole('radio', { name: 'Al' }).tap();
  await button(sheet(phone), /^Give \d+ jobs/).waitFor();
  await expectAccessible(phone, 'who gives what', dialog);
});

test('the received payments can be read and paid out without seeing them', async () => {
  const phone = await (await paymentsBusiness(demo)).phoneOf('Fay');
  await fromMenu(phone, /^Invoices/);
  await phone.getByRole('tab', { name: /^Payments/ }).tap();
  await button(phone, 'Pay out now').waitFor();
  await button(phone, /^Gil/).waitFor();
  await expectAccessible(phone, 'payments');
  await button(phone, /^Gil/).tap();
  await sees(sheet(phone), 'Mowing');
  await expectAccessible(phone, 'paid work', { include: '[role=dialog]' });
});

test('the bank feed’s sample can be tried without seeing it', async () => {
  const phone = await (await usualBusiness(demo)).phoneOf('Sam');
  await fromMenu(phone, /^Invoices/);
  await phone.getByRole('tab', { name: /^Payments/ }).tap();
  await button(phone, 'Try a sample bank match').tap();
  await button(phone, 'Connect sample bank').tap();
  await button(sheet(phone), /^Continue with/).tap();
  await button(sheet(phone), 'Import sample transactions').tap();
  await sees(phone, 'MATCHED FOR YOU');
  await expectAccessible(phone, 'bank feed');
  await button(phone, 'Who paid?').tap();
  await sees(sheet(phone), 'Remember this payer');
  await expectAccessible(phone, 'who paid');
});

test('a crew member’s run and its clock can be used without seeing them', async () => {
  const sam = await usualBusiness(demo);
  await sam.query(
    "update business_members set clock_pin_hash = 'any' where business_id = $1 and user_id = $2",
    sam.ids.Tom,
  );
  const phone = await sam.phoneOf('Tom');
  await card(phone, 'Bo').waitFor();
  await expectAccessible(phone, 'the run');
  await button(phone, /^CLOCK IN/).tap();
  await sees(sheet(phone), 'Enter your 4-digit PIN');
  await expectAccessible(phone, 'the PIN pad', { include: '[role=dialog]' });
  await button(sheet(phone), 'Close').tap();
  await jobAction(phone, 'Bo', 'Edit Job');
  await sees(phone, 'SAVE CHANGES');
  await expectAccessible(phone, 'a job’s editor', { include: '[role=dialog]' });
  await button(sheet(phone), 'Cancel').tap();
  await button(phone, 'Settings').tap();
  await sees(phone, 'Sign out');
  await expectAccessible(phone, 'settings');
  await button(phone, 'Delete account').tap();
  await expectAccessible(phone, 'why an account is deleted', { include: '[role=dialog]' });
});

test('the owner’s settings can be searched and changed without seeing them', async () => {
  const phone = await (await usualBusiness(demo)).phoneOf('Sam');
  await button(phone, 'Settings').tap();
  await sees(phone, 'Sign out');
  await expectAccessible(phone, 'settings');
  // The settings whose label also says what is set. The bank feed has a screen of its own, and the AI is a switch.
  const rows = await phone.getByRole('button', { name: /^(?!Bank Feeds|Outside AI)[^.]+\. / }).all();
  expect(rows).toHaveLength(12);
  const names = await Promise.all(rows.map((row) => row.getAttribute('aria-label')));
  for (const name of [...names, 'Accountant access', 'Export data', /^Sam/]) {
    await button(phone, name!).last().tap();
    await button(phone, 'Back').waitFor();
    await expectAccessible(phone, String(name));
    await button(phone, 'Back').tap();
  }
});

test('the run can be worked by keys alone', async () => {
  const phone = await (await usualBusiness(demo)).phoneOf('Sam');
  await card(phone, 'Nora').waitFor();
  const focused = phone.locator(':focus');
  const press = async (target: Locator, key = 'Enter') => {
    await target.waitFor();
    await untilSheetsSettled(phone);
    await target.focus();
    await phone.keyboard.press(key);
  };

  // Two more buttons are hidden under the card's edges.
  await button(card(phone, 'Nora'), 'Nora').focus();
  await phone.keyboard.press('Shift+Tab');
  expect(await focused.textContent()).toBe('Skipped (1)');
  await press(button(card(phone, 'Nora'), 'Job actions'), 'ContextMenu');
  await press(button(sheet(phone), 'Start'));
  await button(card(phone, 'Nora'), /^Stop/).waitFor();

  await press(button(phone, 'Reorder'));
  const second = phone.getByRole('button', { name: /^Drag/ }).nth(1);
  const name = (await second.getAttribute('aria-label'))!;
  await press(second, 'ContextMenu');
  await press(button(sheet(phone), 'Move up'));
  await expect
    .poll(() => phone.getByRole('button', { name: /^Drag/ }).first().getAttribute('aria-label'))
    .toBe(name);
  await press(button(sheet(phone), 'Cancel'));

  await press(button(phone, /^Menu/));
  await expect.poll(() => focused.textContent()).toBe('Menu');
  await press(button(sheet(phone), 'Clients'));
  await expect.poll(() => focused.textContent()).toBe('Clients');
  await phone.goBack();
  await press(button(phone, 'Settings'));
  await expect.poll(() => focused.textContent()).toBe('Settings');
});

test('on the narrowest phone, in Spanish, the run header is one row, and no time, day or name is cut', async () => {
  const phone = await demo.phoneOf('owner');
  await phone.setViewportSize({ width: 320, height: 640 });
  await phone.addInitScript(() => Object.defineProperty(navigator, 'languages', { value: ['es-US'] }));
  await phone.reload();
  await button(phone, /°/).waitFor();
  const topOf = async (id: string) => (await phone.getByTestId(id).boundingBox())!.y;
  await expect.poll(async () => (await topOf('run-plan-day')) - (await topOf('run-date'))).toBe(0);

  await button(phone, /^Menú/).tap();
  await button(phone.getByRole('dialog'), 'Calendario').tap();
  await sees(phone, /^~\d\d:\d\d [ap]\.m\.$/);
  expect(await cutTexts(phone, /^~?\d+:\d\d [ap]\.m\.$|^\p{L}{3}\.?,? \d+$/u)).toEqual([]);

  await button(phone, /^Menú/).tap();
  await button(phone.getByRole('dialog'), /^Facturas/).tap();
  await sees(phone, 'Little Gums Childcare');
  expect(await cutTexts(phone, /^\p{Lu}\p{Ll}+ (\p{Lu}\p{Ll}+ ?)+$/u)).toEqual([]);
});
