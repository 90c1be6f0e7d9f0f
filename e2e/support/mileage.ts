import { button, leaveAndReturn, sees, sheet } from './fingers.ts';
import type { Phone } from './phone.ts';

/** The card of a trip, such as "Home → Fay" */
export const tripCard = (phone: Phone, title: string) =>
  phone.getByRole('button').filter({ hasText: title, visible: true });

/** Has the phone record its owner's drives, from the offer on the home screen. */
export async function turnOnRecording(phone: Phone): Promise<void> {
  await button(phone, 'Turn on').tap();
  await button(phone, 'Turn on recording').tap();
  await button(sheet(phone), 'Not now').tap(); // to the phone's battery settings
  await sees(phone, /^Mileage is on\./);
}

/** What the user allows in the phone's settings, from which they return to the app. */
export async function allowLocation(phone: Phone, when: 'always' | 'in use'): Promise<void> {
  await phone.setLocation({ isForegroundOnly: when === 'in use' });
  await leaveAndReturn(phone);
}
