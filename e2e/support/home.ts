import type { Locator } from 'playwright-core';
import type { Temporal } from 'temporal-polyfill';
import { expect } from 'vitest';
import { button, sheet } from './fingers.ts';
import { t } from './language.ts';
import type { Phone } from './phone.ts';

/** The card of a client's job on the home screen. */
export const card = (phone: Phone, client: string): Locator =>
  phone.getByRole('group', { name: client, exact: true });

/** Such as "Pending (8)". */
export const tab = (phone: Phone, name: string | RegExp): Locator =>
  phone.getByRole('tab', { name, exact: true });

const cards = (phone: Phone) =>
  phone.getByRole('group').filter({ has: button(phone, t('jobCard.cardActions')) });

/** Until its cards are there the home screen grows, and a tap on a tab or an arrow can land on its neighbour. */
export const untilRunShown = (phone: Phone): Promise<void> => cards(phone).first().waitFor();

/** The clients of the listed cards, such as "Nora Lee Ivy". */
export const clientsListed = async (phone: Phone): Promise<string> =>
  (await cards(phone).evaluateAll((all) => all.map((one) => one.ariaLabel))).join(' ');

export const expectListed = (phone: Phone) => expect.poll(() => clientsListed(phone));

export async function jobAction(phone: Phone, client: string, action: string | RegExp): Promise<void> {
  await button(card(phone, client), t('jobCard.cardActions')).tap();
  await button(sheet(phone), action).tap();
}

export async function planTheDay(phone: Phone, action: string | RegExp): Promise<void> {
  await phone.getByTestId('run-plan-day').tap();
  await button(sheet(phone), action).tap();
}

export async function stepDays(phone: Phone, days: number): Promise<void> {
  for (let i = 0; i < Math.abs(days); i += 1)
    await button(phone, days > 0 ? 'Next day' : 'Previous day').tap();
}

/** Taps the date `today` plus `days` in the sheet's calendar. */
export async function pickFromMonth(phone: Phone, today: Temporal.PlainDate, days: number): Promise<void> {
  const day = today.add({ days });
  const arrow = days > 0 ? 'Next month' : 'Previous month';
  if (day.month !== today.month) await button(sheet(phone), arrow).tap();
  const name = day.toLocaleString('en-AU', { dateStyle: 'full' });
  await button(sheet(phone), new RegExp(`^${name.replaceAll(/,? /g, ',? ')}`)).tap();
}
