import { adoptRegionalSession, buildRegionalClient } from '@/core/backend/client';
import { guessDeviceCountry } from '@/core/backend/countries';
import { lookupRegion, registerRegion } from '@/core/backend/resolver';
import { getClient } from '@/core/backend/state';
import { pause } from '@/core/net';
import { getDeviceTimezone } from '@/i18n/locale';
import { getDeviceLocales } from '@/platform/locale';
import { externalPage } from '@/platform/externalPage';
import { isFreshAccount, type OAuthSignInDeps, REGION_UNDECIDED, signInTime } from './oauth';

const LOOKUP_PAUSE_MS = 800;

export const getDeviceCountry = (): string =>
  guessDeviceCountry(getDeviceLocales()[0]?.regionCode, getDeviceTimezone());

/** The real steps of a sign-in with Google or Apple. `country` is that of the business, where it is known. */
export const oauthSteps = (country?: string): OAuthSignInDeps => ({
  deviceCountry: () => country || getDeviceCountry(),
  buildClient: (config) => buildRegionalClient(config, { pkce: true }),
  openAuth: (url, redirect) => externalPage.open(url, redirect),
  async lookupRegion(email) {
    const answer = await lookupRegion(email);
    if (answer.status !== 'unavailable') return answer;
    await pause(LOOKUP_PAUSE_MS);
    return lookupRegion(email);
  },
  registerRegion,
  async adopt(config, session) {
    await adoptRegionalSession(config, session);
    if (session.user.user_metadata[REGION_UNDECIDED]) {
      await getClient().auth.updateUser({ data: { [REGION_UNDECIDED]: null } });
    }
  },
  async dropSession({ auth }) {
    try {
      const user = (await auth.getSession()).data.session?.user;
      if (user && isFreshAccount(user, signInTime(user))) {
        await auth.updateUser({ data: { [REGION_UNDECIDED]: true } });
      }
      await auth.signOut({ scope: 'local' });
    } catch {
      // Even if the sign-out fails, no session stays on the phone: this client doesn't store it.
    }
  },
});
