import { getClient } from '@/core/backend/state';
import {
  getCachedBusinessId,
  getCachedRole,
  getCachedUserId,
  isOffice,
  setCachedCountry,
  setCachedOperatorMode,
  setCachedSmsCopyMode,
  setCachedTzid,
} from '@/core/identity';
import { type DataError, dataOf } from '@/core/net';
import { markOnboarded, wasOnboarded } from '@/app/firstRun/firstRun';
import type { Root, RootState } from './root';
import { sharedRead } from './sharedRead';
import type { RouteName } from '@/app/navigation/routes';

type Role = string | null;

export const routeForRole = (role: Role): RouteName => (role === 'operator' ? 'OperatorHome' : 'Home');

/** Where a user starts while the business's profile can't be read. */
export function unknownStateRoute(
  userId: string | null,
  role: Role,
  fallback: RouteName = routeForRole(role),
): RouteName {
  const isMember = role === 'operator' || role === 'office' || role === 'deactivated';
  return isMember || wasOnboarded(userId) ? fallback : 'Onboarding';
}

/** Never throws. An owner's route waits for the profile. */
export async function resolveStartRoute(root: Root, userId: string): Promise<void> {
  const role = getCachedRole();
  if (role === 'deactivated') return;
  if (role === 'operator' || role === 'office') {
    root.set({ startRoute: routeForRole(role) });
    learnMembersProfile(userId).catch(() => {}); // the member works with what the phone knows
    return;
  }
  const startRoute = await ownerRoute(userId, role);
  // Somebody else may have signed in meanwhile.
  if (getCachedUserId() === userId) root.set({ startRoute });
}

const learnMembersProfile = sharedRead(async (userId): Promise<true> => {
  const businessId = getCachedBusinessId();
  if (isOffice() && businessId) {
    const business = await dataOf(
      getClient().from('profiles').select('tzid, country').eq('id', businessId).maybeSingle(),
    );
    if (getCachedUserId() !== userId) return true;
    if (business) cachePlace(business);
  }
  const own = await dataOf(
    getClient().from('profiles').select('sms_copy_to_clipboard').eq('id', userId).maybeSingle(),
  );
  if (own && getCachedUserId() === userId) setCachedSmsCopyMode(own.sms_copy_to_clipboard);
  return true;
});

function cachePlace({ tzid, country }: { tzid: string | null; country: string | null }): void {
  setCachedTzid(tzid || null);
  setCachedCountry(country || 'AU');
}

async function ownerRoute(userId: string, role: Role): Promise<RouteName> {
  try {
    return (await checkOnboarded(userId)) ? routeForRole(role) : 'Onboarding';
  } catch (failure) {
    const hasNoProfile = (failure as DataError).code === 'PGRST116';
    return hasNoProfile ? 'Onboarding' : unknownStateRoute(userId, role);
  }
}

export const checkOnboarded = sharedRead(async (userId): Promise<boolean> => {
  const profile = await dataOf(
    getClient()
      .from('profiles')
      .select('business_name, onboarding_complete, operator_mode, tzid, country, sms_copy_to_clipboard')
      .eq('id', userId)
      .single(),
  );
  if (!profile.onboarding_complete) return false;
  if (getCachedUserId() === userId) {
    markOnboarded(userId);
    setCachedOperatorMode(profile.operator_mode || null);
    cachePlace(profile);
    setCachedSmsCopyMode(profile.sms_copy_to_clipboard);
  }
  return true;
});

const CREW_STARTS: RouteName[] = ['OperatorHome', 'Settings'];
const OFFICE_STARTS: RouteName[] = ['Onboarding', 'Home', 'AdminHome', 'OperatorHome'];

/** The route on which new screens begin. `page` is the page of our web site in the browser's address. */
export function initialRoute(
  { authGate, role, passwordChangePending, startRoute }: RootState,
  page?: RouteName,
): RouteName {
  if (authGate === 'signedOut') return 'Auth';
  if (role === 'deactivated') return 'Deactivated';
  if (passwordChangePending) return 'ResetPassword';
  // Nobody needs a business to delete their account.
  if (page && (startRoute !== 'Onboarding' || page === 'DeleteAccount')) return page;
  const possible = role === 'operator' ? CREW_STARTS : OFFICE_STARTS;
  return possible.includes(startRoute) ? startRoute : routeForRole(role);
}
