import { readFile } from 'node:fs/promises';
import type { Locator } from 'playwright-core';
import { button, sheet, untilSheetsSettled } from './fingers.ts';
import { t } from './language.ts';
import type { Phone } from './phone.ts';

export async function openTax(phone: Phone): Promise<void> {
  await button(phone, /^Menu/).tap();
  await button(sheet(phone), 'Tax').tap();
}

/** The amount beside a label. */
export const amountOf = (within: Phone | Locator, label: string): Promise<string | null> =>
  within.getByText(label, { exact: true }).locator('xpath=following-sibling::*').textContent();

/** The text of the file that a button saves. */
export async function savedBy(phone: Phone, saving: Locator): Promise<string> {
  const [download] = await Promise.all([phone.waitForEvent('download'), saving.tap()]);
  return readFile(await download.path(), 'utf8');
}

/** The text of one of the files that the tax screen exports. */
export async function exported(phone: Phone, file: string): Promise<string> {
  await button(phone, t('phase7.export')).tap();
  const text = await savedBy(phone, button(sheet(phone), file));
  await untilSheetsSettled(phone);
  return text;
}

/** The last columns of a table, each added up, in cents. */
export function totalsOf(table: string, columns: number): number[] {
  const rows = table.trim().split('\n').slice(1);
  return Array.from({ length: columns }, (_, i) =>
    rows.reduce((sum, row) => sum + Math.round(Number(row.split(',').at(i - columns)) * 100), 0),
  );
}
