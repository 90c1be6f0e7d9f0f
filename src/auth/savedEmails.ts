import { storage } from '@/platform/storage';

// The addresses that fill the forms of the next sign-in on this phone.

const KEYS = { owner: 'last_admin_email', business: 'last_biz_email' };

/** The owner's own address, or that of the business that a member works for. */
export const saveEmail = (whose: keyof typeof KEYS, email: string): Promise<void> =>
  storage.set(KEYS[whose], email.trim()).catch(() => {});

/** Empty texts where nobody has signed in yet, and when the phone can't tell. */
export async function readSavedEmails(): Promise<Record<keyof typeof KEYS, string>> {
  try {
    const [owner, business] = await Promise.all([storage.get(KEYS.owner), storage.get(KEYS.business)]);
    return { owner: owner ?? '', business: business ?? '' };
  } catch {
    return { owner: '', business: '' };
  }
}
