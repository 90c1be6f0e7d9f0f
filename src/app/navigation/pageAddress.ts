import { sitePage } from '@/platform/sitePage';
import type { RouteName } from './routes';

/** The screens that are also pages of our web site, by address. */
export const PAGES = new Map<string, RouteName>([
  ['/import', 'ImportClients'],
  ['/account/texts', 'BuyTexts'],
  ['/account/delete', 'DeleteAccount'],
]);

/** Screens that can come before the page, such as the sign-in. */
const BEFORE_PAGES: RouteName[] = ['Auth', 'SignUp', 'Deactivated', 'ResetPassword', 'Onboarding'];

/** The path without a final slash, if it is one of the pages. */
export function pageAt(path = ''): string | undefined {
  const plain = path.replace(/\/$/, '');
  return PAGES.has(plain) ? plain : undefined;
}

let hasServed = false;

/** From now on, a sign-in in this tab leads to the home screen, not to the page. */
export const forgetOpenedPage = (): void => void (hasServed = true);

export const openedPagePath = (): string | undefined =>
  hasServed ? undefined : pageAt(sitePage.address()?.pathname);

export const pageRoute = (): RouteName | undefined => PAGES.get(openedPagePath() ?? '');

/** The path that the browser shows for a screen. */
export function pathOf(route: string): string {
  const asked = (BEFORE_PAGES as string[]).includes(route) ? openedPagePath() : undefined;
  return asked ?? [...PAGES].find(([, page]) => page === route)?.[0] ?? '/';
}
