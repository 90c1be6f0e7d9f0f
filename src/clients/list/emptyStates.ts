import type { TextKey } from '@/i18n/messages';
import type { ClientFilter } from '../clientLists';

/** Which reads have failed: an empty list then doesn't mean that there is nobody. */
export type FailedReads = Record<'clients' | 'archived' | 'owing' | 'autopay', boolean>;

const activeClientsUnknown = (filter: ClientFilter, clientsUnknown: boolean): boolean =>
  clientsUnknown && filter !== 'archived' && filter !== 'seasonal';

const clientHubEmptyUnknown = (filter: ClientFilter, unknown: FailedReads): boolean =>
  activeClientsUnknown(filter, unknown.clients) ||
  ((filter === 'archived' || filter === 'owing' || filter === 'autopay') && unknown[filter]);

/** The keys of what is said above the list about failed reads. */
export function failureKeys(filter: ClientFilter, unknown: FailedReads, seesFinances: boolean): TextKey[] {
  const showsOwing = filter === 'owing' || (filter === 'all' && seesFinances);
  const keys: (TextKey | false)[] = [
    showsOwing && unknown.owing && 'phase5.owingLoadFailed',
    activeClientsUnknown(filter, unknown.clients) && 'phase5.clientsLoadFailed',
    filter === 'archived' && unknown.archived && 'phase5.archivedLoadFailed',
    filter === 'autopay' && unknown.autopay && 'phase5.autopayLoadFailed',
  ];
  return keys.filter((key) => key !== false);
}

/** A filter's name stands for "nobody is under it". */
export type EmptyKind = 'loading' | 'offline' | 'unknown' | 'noMatch' | ClientFilter;

interface Situation {
  filter: ClientFilter;
  query: string;
  unknown: FailedReads;
  isLoading: boolean;
  isOffline: boolean;
  hasClients: boolean;
}

/** What stands in the place of a list without rows. */
export function emptyKind({
  filter,
  query,
  unknown,
  isLoading,
  isOffline,
  hasClients,
}: Situation): EmptyKind {
  if (isLoading) return 'loading';
  if (isOffline && !hasClients) return 'offline';
  if (clientHubEmptyUnknown(filter, unknown)) return 'unknown';
  return query ? 'noMatch' : filter;
}
