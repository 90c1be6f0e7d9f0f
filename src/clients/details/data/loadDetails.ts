import { humanizeDbError } from '@/core/dbErrors';
import { noteOnlinePaymentsFrom } from '@/core/identity';
import { logFailedRead } from '@/core/logging/failedRead';
import { isOfflineFailure } from '@/core/net';
import { getWaitingJobChanges, withJobChanges } from '@/core/offline/caches';
import { canSeeFinances } from '@/core/permissions';
import { fetchBusinessId } from '@/core/session';
import { t } from '@/i18n/messages';
import { fetchBusiness } from '@/core/business';
import { authorityOf } from '../autopay/authority';
import { fetchActiveAuthority } from '../../autopayData';
import { loadClient } from '../clientDetailsData';
import { fetchClientInvoices, fetchClientJobs, fetchClientQuotes, fetchServiceAddresses } from './pageData';
import type { ClientDetails, SideList } from './types';

/** Updates the page's data. `change` gets the present data, and returns the fields that change. */
export type ShowDetails = (change: (held: ClientDetails) => Partial<ClientDetails>) => void;

/** Reads all of `ClientDetails` in parallel. Data that can't be read stays as it was. Never throws. */
export async function loadDetails(businessId: string, clientId: string, show: ShowDetails): Promise<void> {
  const invoices = canSeeFinances()
    ? orUnread(fetchClientInvoices(businessId, clientId))
    : Promise.resolve([]);
  await Promise.all([
    loadMain(businessId, clientId, show),
    invoices.then((rows) => show((held) => ({ invoices: sideList(held.invoices, rows) }))),
    orUnread(fetchServiceAddresses(businessId, clientId)).then((rows) =>
      show((held) => ({ properties: sideList(held.properties, rows) })),
    ),
  ]);
}

async function loadMain(businessId: string, clientId: string, show: ShowDetails): Promise<void> {
  // Read these before the jobs: a change that is sent meanwhile is in one of them.
  const changes = await getWaitingJobChanges();
  try {
    const [client, profile, authority, jobs, quotes] = await Promise.all([
      loadClient(businessId, clientId),
      orUnread(fetchBusiness(businessId)),
      orUnread(fetchActiveAuthority(businessId, clientId)),
      orUnread(fetchClientJobs(businessId, clientId)),
      orUnread(fetchClientQuotes(businessId, clientId)),
      requireSignIn(),
    ]);
    show((held) => {
      noteOnlinePaymentsFrom(profile);
      return {
        client,
        userProfile: profile ?? held.userProfile,
        authority: authority === undefined ? held.authority : authorityOf(authority, client),
        jobs: withJobChanges(jobs ?? held.jobs, changes),
        quotes: quotes ?? held.quotes,
        isIncomplete: !jobs || !quotes || authority === undefined,
        error: client ? null : t('client.notFound'),
        loading: false,
        refreshing: false,
      };
    });
  } catch (failure) {
    logFailedRead('client_details_fetch', failure);
    const error = humanizeDbError(failure, t('client.failedToLoadDetails'));
    show((held) => ({
      jobs: withJobChanges(held.jobs, changes),
      // Over a page that stays, the words for "no connection" would deny a change that was just saved on the phone.
      ...(held.client && isOfflineFailure(failure) ? { isIncomplete: true } : { error }),
      loading: false,
      refreshing: false,
    }));
  }
}

/**
 * Throws if nobody is signed in: the database would return no rows, which would look like "not found". Doesn't throw
 * offline.
 */
async function requireSignIn(): Promise<void> {
  if ((await orUnread(fetchBusinessId())) === null) throw new Error(t('common.notAuthenticated'));
}

const orUnread = <Data>(read: Promise<Data>): Promise<Data | undefined> => read.catch(() => undefined);

const sideList = <Item>(held: SideList<Item>, rows: Item[] | undefined): SideList<Item> => ({
  rows: rows ?? held.rows,
  loading: false,
  failed: !rows,
});
