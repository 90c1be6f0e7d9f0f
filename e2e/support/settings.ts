import { button, sees } from './fingers.ts';
import { t } from './language.ts';
import type { Phone } from './phone.ts';

/** Opens one of the owner's settings, from a screen that has a way to them. */
export async function openSetting(phone: Phone, name: string): Promise<void> {
  await button(phone, 'Settings').tap();
  // The header may have a button of that name too.
  await button(phone, new RegExp(`^${name}(\\.|$)`))
    .last()
    .tap();
}

/**
 * Waits until what was edited is saved. If an edit can't be sent, the app shows a longer text that contains this one.
 */
export const untilSaved = (phone: Phone): Promise<void> =>
  sees(phone, new RegExp(`^${t('settings.allSaved')}$`));
