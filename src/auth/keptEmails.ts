import { storage } from '@/platform/storage';

// The addresses that fill the forms of the next sign-in on this phone.

const KEYS = { owner: 'last_admin_email', business: 'last_biz_email' };

/** The owner's own address, or that of the business that a member works for. */
export const keepEmail = (whose: keyof typeof KEYS, email: string): Promise<void> =>
  storage.set(KEYS[whose], email.trim()).catch(() => {});

/** Empty texts if no address was kept, or the phone's storage can't be read. */
export async function readKeptEmails(): Promise<Record<keyof typeof KEYS, string>> {
  try {
    const [owner, business] = await Promise.all([storage.get(KEYS.owner), storage.get(KEYS.business)]);
    return { owner: owner ?? '', business: business ?? '' };
  } catch {
    return { owner: '', business: '' };
  }
}
