import { button } from './fingers.ts';
import type { Phone } from './phone.ts';

/** Opens one of the owner's settings, from a screen that has a way to them. */
export async function openSetting(phone: Phone, name: string): Promise<void> {
  await button(phone, 'Settings').tap();
  // The header may have a button of that name too.
  await button(phone, new RegExp(`^${name}(\\.|$)`))
    .last()
    .tap();
}
