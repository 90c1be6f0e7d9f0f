import { readFile } from 'node:fs/promises';
import type { Locator } from 'playwright-core';
import type { Phone } from './phone.ts';

/** The amount beside a label. */
export const amountOf = (within: Phone | Locator, label: string): Promise<string | null> =>
  within.getByText(label, { exact: true }).locator('xpath=following-sibling::*').textContent();

/** The text of the file that a button saves. */
export async function savedBy(phone: Phone, saving: Locator): Promise<string> {
  const [download] = await Promise.all([phone.waitForEvent('download'), saving.tap()]);
  return readFile(await download.path(), 'utf8');
}
