import { round2Money } from '@/core/money';
import type { TextKey } from '@/i18n/messages';
import { billingEmailOf } from '../../supabase/functions/_shared/documents/records';
import { clientMatchesQuery, clientMatchTier, readClientPhones } from './clientSearch';
import type { SavedClient } from './types';

export type ClientFilter = 'all' | 'seasonal' | 'owing' | 'autopay' | 'noEmail' | 'archived';

export interface ClientLists {
  clients: readonly SavedClient[];
  archived: readonly SavedClient[];
  /** By client id, in the business's currency. */
  owing: ReadonlyMap<string, number>;
  autopay: ReadonlySet<string>;
  /** The clients who owe an invoice above their AutoPay limit. */
  aboveLimit: ReadonlySet<string | null>;
  /** By client id, counting the main address too. Only for clients with several addresses. */
  addressCounts: ReadonlyMap<string, number>;
}

export const NO_LISTS: ClientLists = {
  clients: [],
  archived: [],
  owing: new Map(),
  autopay: new Set(),
  aboveLimit: new Set(),
  addressCounts: new Map(),
};

export function filtersFor(isManager: boolean, seesFinances: boolean): ClientFilter[] {
  if (!isManager) return ['all', 'noEmail'];
  return ['all', 'seasonal', ...(seesFinances ? (['owing', 'autopay'] as const) : []), 'noEmail', 'archived'];
}

export function clientsUnder(
  filter: ClientFilter,
  { clients, archived, owing, autopay }: Omit<ClientLists, 'aboveLimit' | 'addressCounts'>,
): readonly SavedClient[] {
  if (filter === 'archived') return archived;
  if (filter === 'owing') return clients.filter(({ id }) => (owing.get(id) ?? 0) > 0);
  if (filter === 'autopay') return clients.filter(({ id }) => autopay.has(id));
  if (filter === 'noEmail') return clients.filter((client) => !billingEmailOf(client));
  return clients;
}

/** Moves clients with unsent changes to the end. */
export const withUnsentLast = (clients: readonly SavedClient[]): SavedClient[] => [
  ...clients.filter(({ _dirty }) => !_dirty),
  ...clients.filter(({ _dirty }) => _dirty),
];

const isSameValue = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);

const isSameRow = (a: Record<string, unknown>, b: Record<string, unknown>): boolean =>
  Object.keys(a).length === Object.keys(b).length &&
  Object.keys(a).every((key) => isSameValue(a[key], b[key]));

/** Returns `shown` if both lists are equal, so that rows and pins aren't rendered again. */
export const keptIfSame = (shown: readonly SavedClient[], loaded = shown): readonly SavedClient[] =>
  loaded === shown || (loaded.length === shown.length && loaded.every((row, i) => isSameRow(row, shown[i]!)))
    ? shown
    : loaded;

export function owedAmounts(rows: { client_id: string | null; amount: number | null }[]) {
  const owed = new Map<string, number>();
  for (const { client_id, amount } of rows) {
    if (!client_id) continue;
    // Rounded, as a sum of cents can be off by a tiny amount.
    owed.set(client_id, round2Money((owed.get(client_id) ?? 0) + (amount ?? 0)));
  }
  return owed;
}

export function addressCounts(properties: { client_id: string }[]) {
  const counts = new Map<string, number>();
  for (const { client_id } of properties) counts.set(client_id, (counts.get(client_id) ?? 1) + 1);
  return counts;
}

interface Hint {
  key: TextKey;
  params: Record<string, string>;
}

/** Why the search lists a client. Null if the name matches. */
export function matchHint(client: SavedClient, query: string): Hint | null {
  if (clientMatchTier(client, query) === 'name') return null;
  const { email, invoice_email, address_text } = client;
  if (email && clientMatchesQuery({ email }, query))
    return { key: 'phaseB2.matchedEmail', params: { email } };
  if (invoice_email && clientMatchesQuery({ invoice_email }, query)) {
    return { key: 'phaseB2.matchedBillingEmail', params: { email: invoice_email } };
  }
  const phones = [client.phone, ...readClientPhones(client.phones).map((entry) => entry.phone)];
  const phone = phones.find((number) => clientMatchesQuery({ phone: number }, query));
  if (phone) return { key: 'phaseB2.matchedPhone', params: { phone } };
  return { key: 'phaseB2.matchedAddress', params: { address: address_text ?? '' } };
}
