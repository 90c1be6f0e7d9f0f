import type { Language } from '../_shared/language.ts';

// What our site's sign-in page and the function tell each other.

/** The pages that a mailed link opens. */
export type SitePageName = 'portal' | 'accountant';

export type SignInRequest =
  /** Asks for a link by e-mail. The answer is the same for every address. */
  | { action: 'ask'; email: string; page: SitePageName; language: Language }
  /** Opens a session with the key in a link. */
  | { action: 'open'; key: string }
  /** Takes over a session that another region has opened. */
  | { action: 'join'; pass: string }
  | { action: 'end' };

/** "link_closed" comes with status 200: the page asks each region, and two of three never know the key. */
export type OpenAnswer =
  | { success: true; session: string; /** For the other regions. */ pass: string | null }
  | { success: false; code: 'link_closed' };
