/*
 * Requests a sign-in link through the page's form, has the backend send what is waiting, and polls
 * the region's outbox until a mail with a key in it is there.
 */
import { expect } from 'vitest';
import { addressOf } from '../../local/addresses.ts';
import { sendRequests, storeSecrets } from '../../local/scheduler.ts';
import type { SitePageName } from '../../supabase/functions/site-sign-in/wire.ts';
import type { Demo } from './demo.ts';
import { enter, sees } from './fingers.ts';
import type { Phone } from './phone.ts';

/** Asks for the link on a page of our site. Returns it from the mail. */
export async function askForSiteLink(
  demo: Demo,
  phone: Phone,
  page: SitePageName,
  email: string,
): Promise<string> {
  const region = demo.backend.regions.AU;
  await storeSecrets(region);
  await phone.goto(`${addressOf('app')}/${page}`);
  const field = phone.getByRole('textbox', { name: 'Email address' });
  await enter(field, email);
  await field.press('Enter');
  await sees(phone, /a link is on its way/);
  await sendRequests(region);
  // Compares with the address in lower case, however it was typed. While no mail is there yet, the
  // text has no key and the poll tries again.
  const mail = () => region.outbox.list().find(({ to }) => to === email.toLowerCase())?.body ?? '';
  await expect.poll(mail).toContain('key=');
  return /http\S+/.exec(mail())![0];
}
