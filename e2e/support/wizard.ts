import type { Locator } from 'playwright-core';
import { button, sees } from './fingers.ts';
import type { Phone } from './phone.ts';

// The booking wizard's taps. Each waits for its own step, so a "Next" never lands on the step before.

/** The wizard, also while a question lies over it. */
export const wizard = (phone: Phone): Locator =>
  phone.getByRole('dialog').filter({ has: phone.getByRole('progressbar', { name: 'Progress' }) });

export const tap = (phone: Phone, name: string | RegExp): Promise<void> => button(wizard(phone), name).tap();

export const field = (phone: Phone, name: string): Locator =>
  wizard(phone).getByRole('textbox', { name, exact: true }).first();

/** Waits until a chip, a row or a day is the chosen one. */
export const isChosen = (phone: Phone, name: string | RegExp): Promise<void> =>
  wizard(phone).getByRole('button', { name, exact: true, pressed: true }).waitFor();

export const isClosed = (phone: Phone): Promise<void> => wizard(phone).waitFor({ state: 'detached' });

export const plus = (phone: Phone): Promise<void> => button(phone, /^New job$/i).tap();

/** Leads on to the service step. */
export async function pickClient(phone: Phone, name: string): Promise<void> {
  await wizard(phone).getByRole('textbox').first().fill(name);
  // The search follows a moment after the typing, and would pull the row from under the finger.
  const rows = wizard(phone).locator('[aria-pressed]');
  await rows.filter({ hasText: name }).first().waitFor();
  await rows.filter({ hasNotText: name }).first().waitFor({ state: 'detached' });
  await tap(phone, new RegExp(`^${name},`));
  await field(phone, 'Duration').waitFor();
}

export async function typeService(
  phone: Phone,
  name: string,
  price: number,
  minutes?: number,
): Promise<void> {
  await field(phone, 'Description').fill(name);
  await field(phone, 'Price').fill(String(price));
  if (minutes) await field(phone, 'Duration').fill(String(minutes));
}

/** Leads on from the crew step. */
export async function pickCrew(phone: Phone, member = 'Sam'): Promise<void> {
  await tap(phone, new RegExp(`^${member},`));
  await tap(phone, 'Next');
}

const inWords = (date: string, options: Intl.DateTimeFormatOptions) =>
  new Date(date).toLocaleDateString('en-AU', { ...options, timeZone: 'UTC' });

/** Taps a day of the date step's calendar, which may show the month before or after. */
export async function pickDay(phone: Phone, date: string): Promise<void> {
  await sees(wizard(phone), 'When should we do this?');
  // The step's own pick turns the calendar to its month.
  await wizard(phone).getByText('Checking availability…').waitFor({ state: 'hidden' });
  const month = wizard(phone).getByRole('heading', { name: /^\w+ \d{4}$/ });
  const shown = Date.parse(`1 ${await month.textContent()} UTC`);
  const wanted = Date.parse(date.slice(0, 7));
  if (shown !== wanted) await tap(phone, shown < wanted ? /^Next month$/i : /^Previous month$/i);
  const day = new RegExp(` ${inWords(date, { day: 'numeric', month: 'long', year: 'numeric' })}(, Today)?$`);
  await tap(phone, day);
  await isChosen(phone, day);
}

/** From the crew step to the time step. */
export async function pickSamOn(phone: Phone, date: string): Promise<void> {
  await pickCrew(phone);
  await pickDay(phone, date);
  await tap(phone, 'Next');
  await sees(wizard(phone), 'Pick a Slot');
}

/** Ticks the time step's box, and types the time. */
export async function lockAt(phone: Phone, time: string): Promise<void> {
  await wizard(phone).getByRole('checkbox').tap();
  await wizard(phone).getByRole('textbox').first().fill(time);
}

/** The tap waits until the day is read and every question has its answer. */
export const confirm = (phone: Phone): Promise<void> => tap(phone, 'Confirm Booking');
