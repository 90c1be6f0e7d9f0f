import { getCachedBusinessId } from '@/core/identity';
import { isNetReachable } from '@/core/net';
import { getCachedClients, mergeServerClients } from '@/core/offline/caches';
import { canSeeFinances } from '@/core/permissions';
import { fetchAutopayClientIds } from '@/invoicing/charging/authorities';
import { network } from '@/platform/network';
import type { SavedClient } from '../types';
import { fetchActiveClients, fetchAddressCounts, fetchArchivedClients, fetchOwed } from '../clientListData';
import { type ClientLists, NO_LISTS, withUnsentLast } from '../clientLists';
import type { FailedReads } from './emptyStates';

/** What a load has found out since its last report. */
export interface ClientsFound {
  lists?: Partial<ClientLists>;
  unknown?: Partial<FailedReads>;
  isOffline?: boolean;
}

type Report = (progress: ClientsFound) => void;

const ALL_UNKNOWN: FailedReads = { clients: true, archived: true, owing: true, autopay: true };

/**
 * Reports the phone's copy, then each list as it arrives. Never throws. Only the newest load changes the phone's copy.
 */
export async function loadClients(report: Report, isNewest: () => boolean): Promise<void> {
  const businessId = getCachedBusinessId();
  if (!businessId) return report({ unknown: ALL_UNKNOWN });
  try {
    const cached = (await getCachedClients()) as SavedClient[];
    if (cached.length) report({ lists: { clients: cached } });

    const isOffline = !isNetReachable(await network.read());
    report({ isOffline, unknown: isOffline ? ALL_UNKNOWN : {} });
    if (!isOffline && isNewest()) await loadLists(businessId, report, isNewest);
  } catch {
    report({ unknown: { clients: true, owing: true, autopay: true } });
  }
}

async function loadLists(businessId: string, report: Report, isNewest: () => boolean): Promise<void> {
  async function read<Name extends keyof ClientLists>(
    name: Name,
    fetchList: (businessId: string) => Promise<ClientLists[Name]>,
  ): Promise<void> {
    const list = await fetchList(businessId).catch(() => null);
    report({ lists: list ? { [name]: list } : {}, unknown: name in ALL_UNKNOWN ? { [name]: !list } : {} });
  }

  async function fetchAndKeepClients() {
    const fetched = await fetchActiveClients(businessId);
    return isNewest() ? withUnsentLast(await mergeServerClients(fetched)) : fetched;
  }

  async function fetchOwing() {
    const { owing, aboveLimit } = await fetchOwed(businessId);
    report({ lists: { aboveLimit } });
    return owing;
  }

  const seesFinances = canSeeFinances();
  if (!seesFinances) {
    report({ lists: { autopay: NO_LISTS.autopay, owing: NO_LISTS.owing }, unknown: { owing: false } });
  }
  await Promise.all([
    read('clients', fetchAndKeepClients),
    read('archived', fetchArchivedClients),
    ...(seesFinances ? [read('autopay', fetchAutopayClientIds), read('owing', fetchOwing)] : []),
    read('addressCounts', fetchAddressCounts),
  ]);
}
