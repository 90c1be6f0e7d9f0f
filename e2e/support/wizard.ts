import type { Locator } from 'playwright-core';
import { Temporal } from 'temporal-polyfill';
import { button, sees } from './fingers.ts';
import { dayInWords, t } from './language.ts';
import type { Phone } from './phone.ts';

// The booking wizard's taps. Except for `tap`, each waits for its own step, so a "Next" never lands on the step before.

/** The wizard, except while a question lies over it. */
export const wizard = (phone: Phone): Locator =>
  phone.getByRole('dialog').filter({ has: phone.getByRole('progressbar', { name: t('quickAdd.progress') }) });

export const tap = (phone: Phone, name: string | RegExp): Promise<void> => button(wizard(phone), name).tap();

export const field = (phone: Phone, name: string): Locator =>
  wizard(phone).getByRole('textbox', { name, exact: true }).first();

export const untilChosen = (phone: Phone, name: string | RegExp): Promise<void> =>
  wizard(phone).getByRole('button', { name, exact: true, pressed: true }).waitFor();

export const untilClosed = (phone: Phone): Promise<void> => wizard(phone).waitFor({ state: 'detached' });

export const tapNewJob = (phone: Phone): Promise<void> => button(phone, /^New job$/i).tap();

/** Leads on to the service step. */
export async function pickClient(phone: Phone, name: string): Promise<void> {
  await wizard(phone).getByRole('textbox').first().fill(name);
  // The search follows a moment after the typing, and would pull the row from under the finger.
  const rows = wizard(phone).locator('[aria-pressed]');
  await rows.filter({ hasText: name }).first().waitFor();
  await rows.filter({ hasNotText: name }).first().waitFor({ state: 'detached' });
  await tap(phone, new RegExp(`^${name},`));
  await field(phone, t('quickAdd.duration')).waitFor();
}

export async function typeService(
  phone: Phone,
  name: string,
  price: number,
  minutes?: number,
): Promise<void> {
  await field(phone, t('quickAdd.description')).fill(name);
  await field(phone, t('quickAdd.price')).fill(String(price));
  if (minutes) await field(phone, t('quickAdd.duration')).fill(String(minutes));
}

/** Leads on from the crew step. */
export async function pickCrew(phone: Phone, member = 'Sam'): Promise<void> {
  await tap(phone, new RegExp(`^${member},`));
  await tap(phone, t('common.next'));
}

/** The calendar's heading for the month `months` after the date's. */
const monthFrom = (date: string, months: number) =>
  dayInWords(Temporal.PlainDate.from(date).add({ months }).toString(), { month: 'long', year: 'numeric' });

/** Taps a day of the date step's calendar, which may show the month before or after. */
export async function pickDay(phone: Phone, date: string): Promise<void> {
  await sees(wizard(phone), t('quickAdd.when'));
  // The step first picks a day by itself, and shows its month.
  await wizard(phone).getByText(t('quickAdd.checkingWeek')).waitFor({ state: 'hidden' });
  const month = await wizard(phone)
    .getByRole('heading', { name: / \d{4}$/ })
    .textContent();
  if (month === monthFrom(date, 1)) await tap(phone, t('calendar.previousMonth'));
  else if (month !== monthFrom(date, 0)) await tap(phone, t('calendar.nextMonth'));
  const name = dayInWords(date, { day: 'numeric', month: 'long', year: 'numeric' });
  const day = new RegExp(` ${name}(, ${t('common.today')})?$`);
  await tap(phone, day);
  await untilChosen(phone, day);
}

export const pickSamOn = (phone: Phone, date: string): Promise<void> => pickCrewOn(phone, date);

/** From the crew step to the time step. */
export async function pickCrewOn(phone: Phone, date: string, member?: string): Promise<void> {
  await pickCrew(phone, member);
  await pickDay(phone, date);
  await tap(phone, t('common.next'));
  await sees(wizard(phone), t('quickAdd.pickSlot'));
}

/** Ticks the time step's box, and types the time. */
export async function lockAt(phone: Phone, time: string): Promise<void> {
  await wizard(phone).getByRole('checkbox').tap();
  await wizard(phone).getByRole('textbox').first().fill(time);
}

/** The tap waits until the day is read and every question has its answer. */
export const confirm = (phone: Phone): Promise<void> => tap(phone, t('quickAdd.confirmBooking'));
