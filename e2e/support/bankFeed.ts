import type { Locator } from 'playwright-core';
import { fromMenu } from './clientList.ts';
import { button, sees, sheet } from './fingers.ts';
import type { Phone } from './phone.ts';

/** Opens the sheet of the bank feed. `balance` is what waits at the card processor. */
export async function openBankSheet(phone: Phone, balance?: string): Promise<void> {
  await fromMenu(phone, /^Invoices/);
  await phone.getByRole('tab', { name: /^Payments/ }).tap();
  if (balance) await sees(phone, `${balance} available now`); // its card pushes the rest down
  await button(phone, /^Bank payments/).tap();
}

/** Follows a button in the sheet to the bank's own page and answers there. The app closes the page. */
export const linkBank = (phone: Phone, label = 'Link your bank', choice = 'Approve'): Promise<void> =>
  answerInPopup(phone, button(sheet(phone), label), choice);

/** Does the same for a button outside of the sheet. */
export async function answerInPopup(phone: Phone, link: Locator, choice = 'Approve'): Promise<void> {
  const [page] = await Promise.all([phone.waitForEvent('popup'), link.tap()]);
  const closed = page.waitForEvent('close');
  await page.getByRole('button', { name: choice, exact: true }).dispatchEvent('click');
  await closed;
}

/** Imports what the banks have reported. */
export async function refreshBanks(phone: Phone): Promise<void> {
  await button(sheet(phone), /^Linked bank accounts/).tap();
  await button(sheet(phone), 'Refresh').last().tap();
}
