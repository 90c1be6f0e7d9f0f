import type { Locator } from 'playwright-core';
import { button, enter, sheet } from './fingers.ts';
import { t } from './language.ts';
import type { Phone } from './phone.ts';

/** An entry's name may end in a count. */
export async function fromMenu(phone: Phone, entry: string | RegExp): Promise<void> {
  await button(phone, new RegExp(`^${t('menu.title')}`)).tap();
  await button(sheet(phone), typeof entry === 'string' ? new RegExp(`^${entry}`) : entry).tap();
}

export const rows = (phone: Phone): Locator => phone.getByTestId('client-row');

/** Only the rows near the view are drawn: search for one that stands far down. */
export const row = (phone: Phone, client: string): Locator => rows(phone).filter({ hasText: client });

export const search = (phone: Phone, text: string): Promise<void> =>
  enter(phone.getByLabel(t('clients.search')), text);

/** Taps the client that was searched for, once all others are gone. Until then the row moves. */
export async function tapFound(phone: Phone, client: string): Promise<void> {
  await row(phone, client).first().waitFor();
  await rows(phone).filter({ hasNotText: client }).first().waitFor({ state: 'detached' });
  await row(phone, client).getByText(client).first().tap();
}

/** From any screen with the menu to the client's page. */
export async function openClient(phone: Phone, client: string): Promise<void> {
  await fromMenu(phone, t('menu.clients'));
  await search(phone, client);
  await tapFound(phone, client);
  await button(phone, t('phase5.addProperty')).waitFor();
}

/** Such as "Type in the details". */
export async function addClient(phone: Phone, how: string): Promise<void> {
  await button(phone, t('clients.addClient')).tap();
  await button(phone, how).tap();
}

/** From any screen with the menu to the list of seasons. */
export async function showSeasons(phone: Phone): Promise<void> {
  await fromMenu(phone, t('menu.clients'));
  await button(phone, new RegExp(`^${t('phase5.filterSeasonal')}`)).tap();
}
