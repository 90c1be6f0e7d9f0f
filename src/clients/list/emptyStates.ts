import type { TextKey } from '@/i18n/messages';
import type { ClientFilter } from '../clientLists';

/** Which lists couldn't be read. If such a list is empty, there may still be clients. */
export type FailedReads = Record<'clients' | 'archived' | 'owing' | 'autopay', boolean>;

const activeClientsUnknown = (filter: ClientFilter, clientsUnknown: boolean): boolean =>
  clientsUnknown && filter !== 'archived' && filter !== 'seasonal';

const clientHubEmptyUnknown = (filter: ClientFilter, unknown: FailedReads): boolean =>
  activeClientsUnknown(filter, unknown.clients) ||
  ((filter === 'archived' || filter === 'owing' || filter === 'autopay') && unknown[filter]);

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

/** A filter's name means that no client matches it. */
export type EmptyKind = 'loading' | 'offline' | 'unknown' | 'noMatch' | ClientFilter;

interface Situation {
  filter: ClientFilter;
  query: string;
  unknown: FailedReads;
  isLoading: boolean;
  isOffline: boolean;
  hasClients: boolean;
}

/** What is shown instead of an empty list. */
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
